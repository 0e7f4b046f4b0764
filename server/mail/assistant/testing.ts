/*
 * Sets up a running backend with one signed-in user, a connected demonstration mailbox and the
 * background mail work, for tests of the assistant. Mail goes in as a raw message, the work runs
 * until idle, and the result is read back through the same routes a client uses. The helpers share
 * one server and one handle to the running work, so close has to come last.
 */
import type { EmailRow } from "common/mail";
import { startBackend } from "../../testing";
import { mailEngine } from "../engine";
import { buildMail } from "../mime/buildMail";
import { parseMail } from "../mime/parseMail";
import type { MailFields } from "../mime/types";
import { DEMO_DOMAIN } from "../servers/demo-domain";
import { deliverDemo } from "../testing";
import { mailWork } from "./background";

export const at = (local: string, name = "") => ({ name, address: `${local}@${DEMO_DOMAIN}` });

export const accountInput = (local: string, password = "right") => ({
  email: at(local).address,
  password,
  imap_host: "imap.example.com",
  imap_port: 993,
  smtp_host: "smtp.example.com",
  smtp_port: 587,
});

/** A user with one demonstration mailbox, and the assistant at work on what arrives. */
export async function startAssistant(local = "me") {
  // Months count from zero: this is 4 May 2026, 10:00 local time.
  const server = startBackend(new Date(2026, 4, 4, 10));
  const { backend } = server;
  const me = server.enter("alice");
  const mail = mailEngine(backend);
  // Reassigned by restartWork, so that close stops the work that is running now and not the first
  // one.
  let stopWork = mailWork(backend).start();

  async function connect(name: string): Promise<number> {
    const { id } = (await me("POST /mail/accounts", accountInput(name))).body;
    // The id is handed out only after this wait, so callers do not deliver into a mailbox that is
    // still settling.
    await mail.mailboxes.settled(me.userId, id);
    return id;
  }
  const account = await connect(local);
  const list = async (query = ""): Promise<EmailRow[]> => (await me(`GET /mail/emails?${query}`)).body;

  return {
    server,
    me,
    mail,
    account,
    connect,
    list,
    /** Gives the mail as it is listed once the assistant has done with it. */
    async receive(fields: Partial<MailFields>, mailbox = account) {
      // Time moves on before each delivery, as the first row of the list is taken for the new
      // mail.
      server.passTime(1000);
      const { raw } = await buildMail({
        from: at("ann", "安娜"),
        to: [at(local)],
        subject: "你好",
        text: "正文",
        ...fields,
      });
      await deliverDemo(backend, me.userId, mailbox, raw);
      await mailWork(backend).idle();
      return (await list())[0] as EmailRow;
    },
    /** Oldest first. */
    sent() {
      const messages = mail.messages.list(me.userId, { places: ["sent"], limit: 100 }).reverse();
      return Promise.all(
        messages.map(async ({ id }) => parseMail(await mail.messages.source(me.userId, id))),
      );
    },
    async restartWork() {
      // The old work has ended before the new one starts, so the two never overlap.
      await stopWork();
      stopWork = mailWork(backend).start();
      await mailWork(backend).idle();
    },
    async close() {
      await stopWork();
      await mail.close();
      server.close();
    },
  };
}

export type Assistant = Awaited<ReturnType<typeof startAssistant>>;
