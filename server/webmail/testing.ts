import { createTRPCClient, httpLink } from "@trpc/client";
import type { inferRouterInputs } from "@trpc/server";
import { JSON_ENVELOPE } from "common/webmail";
import { onTestFinished } from "vitest";
import { buildMail, connectDemo, DEMO_DOMAIN, deliverDemo, type MailFields, mailEngine } from "../mail";
import { startBackend } from "../testing";
import { API } from "./paths";
import type { WebmailRouter } from "./webmailRouter";

type Inputs = inferRouterInputs<WebmailRouter>;

export const at = (local: string, name = "") => ({ name, address: `${local}@${DEMO_DOMAIN}` });

/** What a browser sends after this answer. */
export const cookieOf = ({ headers }: { headers: Headers }): Record<string, string> => ({
  Cookie: headers.get("Set-Cookie")?.split(";")[0] ?? "",
});

/** A backend whose clock stands, until the test ends. */
export function startWebmail(closeWith: (close: () => Promise<void>) => void = onTestFinished) {
  const server = startBackend(new Date(2026, 4, 4, 10));
  const { app, backend } = server;
  const mail = mailEngine(backend);
  closeWith(async () => {
    await mail.close();
    server.close();
  });

  /** A user who has opened the mail client, and calls it with the library that the client uses. */
  async function enter(username = "me") {
    const main = server.enter(username);
    const ticket = await main("POST /mail/webmail/launch", {});
    const headers = cookieOf(await app.request(ticket.body.url, { headers: cookieOf(ticket) }));
    const request = async (path: string, init: RequestInit = {}) =>
      app.request(path, { ...init, headers: { ...headers, ...init.headers } });
    const link = httpLink({
      url: `${API}/trpc`,
      methodOverride: "POST",
      transformer: JSON_ENVELOPE,
      fetch: (address, init) => request(String(address), init as RequestInit),
    });
    const rpc = createTRPCClient<WebmailRouter>({ links: [link] });
    const list = async (query: Inputs["mail"]["listThreads"] = {}) =>
      (await rpc.mail.listThreads.query(query)).threads;

    return {
      main,
      headers,
      request,
      rpc,
      list,
      subjects: async (query?: Inputs["mail"]["listThreads"]) =>
        (await list(query)).map(({ summary }) => summary.latest.subject),
      post: (path: string, body: unknown, init?: RequestInit) =>
        request(API + path, { method: "POST", body: JSON.stringify(body), ...init }),

      /** An empty demonstration mailbox. */
      async connect(local = username) {
        const { id } = await connectDemo(backend, main.userId, local);
        const notices = mail.threads
          .list(main.userId, { mailbox: id, list: "inbox" })
          .threads.map(({ id }) => id);
        mail.threads.relabel(main.userId, notices, { add: ["TRASH"] });
        mail.threads.erase(main.userId, notices);
        return String(id);
      },

      /** Gives the mail as its list shows it. */
      async receive(
        fields: Partial<MailFields> = {},
        connectionId = String(mail.mailboxes.list(main.userId)[0]?.id),
      ) {
        server.passTime(1000);
        const { raw } = await buildMail({
          from: at("ann", "安娜"),
          to: [at(username)],
          subject: "你好",
          text: fields.html ? undefined : "正文",
          ...fields,
        });
        await deliverDemo(backend, main.userId, Number(connectionId), raw);
        const [newest] = await list({ connectionId });
        if (!newest) throw new Error("The mail has not arrived");
        return (await rpc.mail.get.query({ id: newest.id })).latest;
      },
    };
  }

  return { ...server, mail, enter };
}

export type Webmail = ReturnType<typeof startWebmail>;
export type User = Awaited<ReturnType<Webmail["enter"]>>;
