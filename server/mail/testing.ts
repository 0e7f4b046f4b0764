import type { Backend } from "../core/backend";
import { mailEngine } from "./engine";
import { DEMO_DOMAIN } from "./servers/demo-domain";

/** Connects the demonstration mailbox of this name, and waits until it is filled. */
export async function connectDemo(backend: Backend, owner: number, name = "demo") {
  const { mailboxes } = mailEngine(backend);
  const address = `${name}@${DEMO_DOMAIN}`;
  const server = { host: DEMO_DOMAIN, security: "tls", username: address } as const;
  const { id } = await mailboxes.connect(owner, {
    address,
    imap: { ...server, port: 993 },
    smtp: { ...server, port: 465 },
    secret: "demo",
  });
  await mailboxes.settled(owner, id);
  return mailboxes.get(owner, id);
}

/** Puts a raw mail into the inbox of a demonstration mailbox, and waits until it has been pulled. */
export async function deliverDemo(backend: Backend, owner: number, mailbox: number, raw: Buffer | string) {
  const { mailboxes, demo } = mailEngine(backend);
  const mail = await demo.prepare(owner, Buffer.from(raw));
  demo.put(demo.folder(owner, mailboxes.get(owner, mailbox).address, "inbox").id, mail);
  await mailboxes.settled(owner, mailbox);
}
