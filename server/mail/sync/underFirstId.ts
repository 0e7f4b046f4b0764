import { headerPattern } from "../mime/part-heads";
import { findThread } from "../store/intake";
import { isAliasOf } from "../store/mailbox-rows";
import type { MailboxSession } from "./mailbox-session";
import type { ReadMail } from "./readMails";

const FIRST_ID = headerPattern("x-(?:oq-msgid|microsoft-original-message-id)");

/**
 * Some providers give a mail that one sends another id, under which its answers come, and keep the first in a header. In
 * the folder of sent mail it is known by that, as the one that was sent from here; its thread has both.
 */
export function underFirstId({ store, mailbox }: MailboxSession, read: ReadMail): ReadMail {
  const { mail, raw } = read;
  const { messageId, from, to, cc } = mail;
  const [head = ""] = raw.toString("latin1").split(/\r?\n\r?\n/, 1);
  const [firstId] = /<[^<>\s]{1,900}>/.exec(FIRST_ID.exec(head)?.[1] ?? "") ?? [];
  if (!firstId || !messageId || !isAliasOf(mailbox, from.address)) return read;
  // What one sends to oneself also arrives, and is known by the other id, as is what an earlier version has stored.
  const isReceived = [...to, ...cc].some(({ address }) => isAliasOf(mailbox, address));
  const known = "SELECT 1 FROM messages WHERE mailbox = ? AND fingerprint = ?";
  if (isReceived || store.get(known, mailbox.id, mail.fingerprint)) return read;

  findThread(store, mailbox.id, { ...mail, references: [...mail.references, firstId] });
  const fingerprint = mail.fingerprint.replace(messageId.slice(1, -1), () => firstId.slice(1, -1));
  // Its recipients know only the other id, which a further mail has to name.
  const rename =
    "UPDATE messages SET headers = json_set(headers, '$.messageId', ?) WHERE mailbox = ? AND fingerprint = ?";
  store.run(rename, messageId, mailbox.id, fingerprint);
  return { ...read, mail: { ...mail, fingerprint } };
}
