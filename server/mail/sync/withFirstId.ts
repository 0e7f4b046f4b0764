import type { DigestedMail } from "../mime/digest";
import { headerPattern } from "../mime/part-heads";
import type { MailboxSession } from "./mailbox-session";
import type { ReadMail } from "./readMails";

const FIRST_ID = headerPattern("x-(?:oq-msgid|microsoft-original-message-id)");

/**
 * Some providers keep what one sends under another id, which its answers name, and the first in a header. With both, the
 * copy in the folder of sent mail stands in the thread of the mail that was sent from here.
 */
export function withFirstId({ store, mailbox }: MailboxSession, { mail, raw }: ReadMail): DigestedMail {
  const { messageId, fingerprint, references } = mail;
  const [head = ""] = raw.toString("latin1").split(/\r?\n\r?\n/, 1);
  const [firstId] = /<[^<>\s]{1,900}>/.exec(FIRST_ID.exec(head)?.[1] ?? "") ?? [];
  if (!firstId || !messageId) return mail;
  // Programs that give all their mails one id have sent others.
  const sent = fingerprint.replace(messageId.slice(1, -1), () => firstId.slice(1, -1));
  const sql = "SELECT 1 FROM messages WHERE mailbox = ? AND fingerprint = ? AND own = 1";
  return store.get(sql, mailbox.id, sent) ? { ...mail, references: [...references, firstId] } : mail;
}
