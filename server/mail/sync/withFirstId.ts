import type { DigestedMail } from "../mime/digest";
import { headerPattern } from "../mime/part-heads";
import { FLAG } from "../servers/mail-server";
import { findThread } from "../store/intake";
import type { FolderRow, MessageRow } from "../store/rows";
import type { MailboxSession } from "./mailbox-session";
import type { ReadMail } from "./readMails";

const FIRST_ID = headerPattern("x-(?:oq-msgid|microsoft-original-message-id)");

/**
 * Some providers keep what one sends under another id, which its answers name, and the first in a header. This finds the
 * mail that was sent from here.
 */
export function findSent({ store, mailbox }: MailboxSession, { mail, raw }: ReadMail) {
  const { messageId, fingerprint } = mail;
  const [head = ""] = raw.toString("latin1").split(/\r?\n\r?\n/, 1);
  const [firstId] = /<[^<>\s]{1,900}>/.exec(FIRST_ID.exec(head)?.[1] ?? "") ?? [];
  if (!firstId || !messageId) return undefined;
  // Programs that give all their mails one id have sent others.
  const first = fingerprint.replace(messageId.slice(1, -1), () => firstId.slice(1, -1));
  const sql = "SELECT id, thread FROM messages WHERE mailbox = ? AND fingerprint = ? AND own = 1";
  const sent = store.get<Pick<MessageRow, "id" | "thread">>(sql, mailbox.id, first);
  return sent && { ...sent, firstId, messageId };
}

/** With both ids, the copy in the folder of sent mail stands in the thread of the mail that was sent from here. */
export function withFirstId(session: MailboxSession, read: ReadMail): DigestedMail {
  const { mail } = read;
  const sent = findSent(session, read);
  return sent ? { ...mail, references: [...mail.references, sent.firstId] } : mail;
}

const inJson = (text: string) => JSON.stringify(text).slice(1, -1);

/**
 * Where a mail that was sent from here has not been appended yet, this copy of the server's is made known as its own, and
 * gives it its id. Says whether it has.
 */
export function takeServersId(session: MailboxSession, folder: FolderRow, read: ReadMail): boolean {
  const { store, mailbox } = session;
  const { fingerprint } = read.mail;
  const sent = read.flags & FLAG.deleted ? undefined : findSent(session, read);
  const sql = "UPDATE copies SET fingerprint = ? WHERE message = ? AND server_folder = ? AND to_append = 1";
  if (!sent || !store.run(sql, fingerprint, sent.id, folder.id)) return false;
  const thread = findThread(store, mailbox.id, read.mail, sent.thread);
  // What one sends to oneself has arrived under that id, and is a mail of its own.
  const known = "SELECT 1 FROM messages WHERE mailbox = ? AND fingerprint = ?";
  if (store.get(known, mailbox.id, fingerprint)) return true;
  store.run("UPDATE messages SET fingerprint = ? WHERE id = ?", fingerprint, sent.id);
  // Its recipients know only the other id, so the drafts of a further mail have to name that.
  store.run(
    `UPDATE messages SET headers = replace(headers, ?1, ?2), form = replace(form, ?1, ?2)
    WHERE thread = ?3 AND (id = ?4 OR draft = 1)`,
    inJson(sent.firstId),
    inJson(sent.messageId),
    thread,
    sent.id,
  );
  return true;
}
