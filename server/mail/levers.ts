import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { notFound, readBody } from "../core/http";
import { threadHoldsText } from "./createThreads";
import { mailEngine } from "./engine";
import { buildMail } from "./mime/buildMail";
import { parseMail } from "./mime/parseMail";
import { sampleMail } from "./sampleMail";
import { isDemoAddress } from "./servers/demo-addresses";
import { FLAG } from "./servers/mail-server";
import { connectDemo } from "./testing";

const MINUTE_MS = 60_000;

const user = z.object({ user: z.int() });
/** "demo" begins with believable mail, every other name with the notice alone. */
const connecting = user.extend({ name: z.string().default("demo") });
/** Without a mailbox the user's first demonstration mailbox. The folder is a role or a path. */
const placing = user.extend({ mailbox: z.int().optional(), folder: z.string().default("inbox") });
/** A raw mail as text or in base64, or else one built from the fields. */
const delivering = placing.extend({
  raw: z.string().optional(),
  base64: z.string().optional(),
  from: z
    .object({ name: z.string(), address: z.string() })
    .default({ name: "张三", address: "zhang@example.com" }),
  subject: z.string().default(""),
  text: z.string().optional(),
  html: z.string().optional(),
});
/** Old mail, a minute apart, so that no rule takes it for new. */
const filling = placing.extend({ count: z.int(), unread: z.boolean().default(false) });
const searching = user.extend({ text: z.string().optional() });
/** With neither of the two the mailbox is well again. "refused" refuses changes and sending alone. */
const troubling = user.extend({
  delay: z.number().optional(),
  failure: z.enum(["password", "unreachable", "certificate", "refused"]).optional(),
  words: z.string().optional(),
});

/** Those that change a mailbox work on demonstration mailboxes, and answer when the engine has taken the change over. */
export function mailLevers(backend: Backend) {
  const { mailboxes, threads, demo, store } = mailEngine(backend);

  function target({ user, mailbox, folder }: z.output<typeof placing>) {
    const found = mailboxes
      .list(user)
      .find(({ id, address }) => isDemoAddress(address) && id === (mailbox ?? id));
    if (!found) throw notFound("没有演示邮箱");
    return { ...found, folder: demo.folder(user, found.address, folder).id };
  }

  return new Hono()
    .basePath("/mail")
    .post("/connect", async (context) => {
      const { user, name } = await readBody(context, connecting);
      const { id, address } = await connectDemo(backend, user, name);
      return context.json({ id, address });
    })
    .post("/deliver", async (context) => {
      const { raw, base64, ...body } = await readBody(context, delivering, 64 * 2 ** 20);
      const { id, address, folder } = target(body);
      const given = base64 === undefined ? raw && Buffer.from(raw) : Buffer.from(base64, "base64");
      const date = backend.clock.now();
      const source = given || (await buildMail({ ...body, to: [{ name: "", address }], date })).raw;
      demo.put(folder, await demo.prepare(body.user, source));
      await mailboxes.settled(body.user, id);
      return context.json({ ok: true });
    })
    .post("/fill", async (context) => {
      const body = await readBody(context, filling);
      const { id, address, folder, connectedAt } = target(body);
      store.transaction(() => {
        for (let number = 1; number <= body.count; number++) {
          const time = connectedAt - (body.count - number + 120) * MINUTE_MS;
          demo.put(folder, {
            raw: sampleMail(number, address, time),
            time,
            flags: body.unread ? 0 : FLAG.seen,
          });
        }
      });
      await mailboxes.settled(body.user, id);
      return context.json({ ok: true });
    })
    .post("/sent", async (context) => {
      const sent = demo.sent((await readBody(context, user)).user).map(async ({ raw, recipients }) => {
        const { attachments, searchText, ...mail } = await parseMail(raw);
        const files = attachments.map(({ content, ...file }) => ({ ...file, size: content.length }));
        return { ...mail, attachments: files, recipients };
      });
      return context.json(await Promise.all(sent));
    })
    .post("/settle", async (context) => {
      const owner = (await readBody(context, user)).user;
      for (const { id } of mailboxes.list(owner)) await mailboxes.settled(owner, id);
      return context.json({ threads: threads.count(owner, { list: "all" }) });
    })
    .post("/threads", async (context) => {
      const { user, text } = await readBody(context, searching);
      return context.json(
        threads.list(user, { list: "all", where: text ? threadHoldsText(text) : undefined }),
      );
    })
    .post("/trouble", async (context) => {
      const { user, ...trouble } = await readBody(context, troubling);
      demo.troubles.set(user, trouble);
      return context.json({ ok: true });
    });
}
