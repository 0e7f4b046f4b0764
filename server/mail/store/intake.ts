import type { DigestedMail } from "../mime/digest";
import type { MailSource, StoredFile } from "../mime/types";
import type { DraftForm, Mailbox, MessageHeaders } from "../records";
import { AMONG, asList, type Store } from "./openStore";

/** A thread of thousands names them all; its first and its latest are enough to find it. */
const KEPT_REFERENCES = 50;

function mergeThreads(store: Store, into: number, other: number) {
  for (const table of ["messages", "thread_keys", "notes"])
    store.run(`UPDATE ${table} SET thread = ? WHERE thread = ?`, into, other);
  store.run("UPDATE OR IGNORE thread_labels SET thread = ? WHERE thread = ?", into, other);
  store.run(
    "UPDATE threads SET wake_at = coalesce(wake_at, (SELECT wake_at FROM threads WHERE id = ?)) WHERE id = ?",
    other,
    into,
  );
  store.run("DELETE FROM threads WHERE id = ?", other);
}

/** By the ids that a mail has and names, never by its subject. Threads that it joins become the older one. */
export function findThread(store: Store, mailbox: number, mail: DigestedMail, known?: number): number {
  const { messageId, inReplyTo, references } = mail;
  const named = [messageId, inReplyTo, references[0], ...references.slice(-KEPT_REFERENCES)];
  const keys = asList(named.filter((key) => key !== undefined));
  const found = store.get<{ threads: string }>(
    `SELECT json_group_array(thread) AS threads FROM thread_keys WHERE mailbox = ? AND key ${AMONG}`,
    mailbox,
    keys,
  );
  const [older, ...others] = [
    ...new Set<number>([...JSON.parse(found?.threads ?? "[]"), ...(known ? [known] : [])]),
  ].sort((a, b) => a - b);
  const thread = older ?? store.insert("INSERT INTO threads (mailbox) VALUES (?)", mailbox);
  for (const other of others) mergeThreads(store, thread, other);
  store.run("INSERT OR IGNORE INTO thread_keys SELECT ?, value, ? FROM json_each(?)", mailbox, thread, keys);
  return thread;
}

interface Circumstances {
  time: number;
  own: boolean;
  draft: boolean;
  /** A thread that it belongs to, whatever its headers say. */
  thread?: number;
  form?: DraftForm;
  /** The draft that it is a new version of. */
  replaces?: number;
}

/** Stores a message without any copy. The caller adds one, and relists the message. */
export function storeMessage(
  store: Store,
  mailbox: Pick<Mailbox, "id" | "owner">,
  mail: DigestedMail,
  { time, own, draft, thread, form, replaces }: Circumstances,
): number {
  const { to, cc, bcc, replyTo, date, messageId, inReplyTo, references, list, isAutomatic } = mail;
  const headers: MessageHeaders = {
    to,
    cc,
    bcc,
    replyTo,
    date,
    messageId,
    inReplyTo,
    references,
    list,
    isAutomatic,
  };
  const columns = `owner, mailbox, thread, fingerprint, time, own, draft, has_attachments, category,
    sender_name, sender_address, subject, snippet, headers, form`;
  const values = [
    mailbox.owner,
    mailbox.id,
    // Nothing ever answers a draft, and each of its versions has another id.
    findThread(store, mailbox.id, form ? { ...mail, messageId: undefined } : mail, thread),
    mail.fingerprint,
    time,
    Number(own),
    Number(draft),
    Number(mail.hasAttachment),
    mail.category,
    mail.from.name,
    mail.from.address,
    mail.subject,
    mail.snippet,
    JSON.stringify(headers),
    form ? JSON.stringify(form) : null,
  ];
  const marks = values.map(() => "?").join();
  if (replaces) store.run(`UPDATE messages SET (${columns}) = (${marks}) WHERE id = ?`, ...values, replaces);
  const id = replaces ?? store.insert(`INSERT INTO messages (${columns}) VALUES (${marks})`, ...values);
  store.run(
    "INSERT INTO texts VALUES (?, ?) ON CONFLICT DO UPDATE SET text = excluded.text",
    id,
    mail.searchText,
  );
  if (mail.source) (replaces ? storeSource : insertSource)(store, id, mail.source);
  return id;
}

/** Wants a transaction. The next opening fetches it anew. */
export function forgetSource(store: Store, message: number) {
  const held = "SELECT file FROM source_files WHERE message = ?";
  store.run(`UPDATE files SET used_at = ? WHERE id IN (${held})`, store.now(), message);
  store.run("DELETE FROM source_files WHERE message = ?", message);
  store.run("DELETE FROM sources WHERE message = ?", message);
}

function insertSource(store: Store, message: number, { text, files }: MailSource) {
  store.run("INSERT INTO sources SELECT id, ? FROM messages WHERE id = ?", text, message);
  for (const { followedBy, file } of files)
    store.run("INSERT INTO source_files VALUES (?, ?, ?)", message, followedBy, file.id);
}

export function storeSource(store: Store, message: number, source: MailSource) {
  // Inside one transaction with the rows that follow, or a kill would leave a source without its files.
  store.transaction(() => {
    forgetSource(store, message);
    insertSource(store, message, source);
  });
}

export function storedSource(store: Store, message: number): MailSource | undefined {
  const text = store.get<{ raw: Buffer }>("SELECT raw FROM sources WHERE message = ?", message)?.raw;
  const files = store.all<StoredFile & { followed_by: number }>(
    `SELECT followed_by, id, length FROM source_files JOIN files ON files.id = file WHERE message = ?
      ORDER BY followed_by DESC, source_files.rowid`,
    message,
  );
  return (
    text && { text, files: files.map(({ followed_by, ...file }) => ({ followedBy: followed_by, file })) }
  );
}

/** Of the text of its source, without reading that. */
export const storedLength = (store: Store, message: number) =>
  store.get<{ length: number }>("SELECT length(raw) AS length FROM sources WHERE message = ?", message)
    ?.length;

/** Shows a message in a folder at once. The push appends it there when it is due, unless a pull has found it. */
export function addCopy(store: Store, message: number, folder: number, flags: number, due = 0) {
  store.run(
    `INSERT INTO copies (message, fingerprint, folder, server_folder, flags, server_flags, to_append, due)
    SELECT id, fingerprint, ?, ?, ?, ?, 1, ? FROM messages WHERE id = ?`,
    folder,
    folder,
    flags,
    flags,
    due,
    message,
  );
}
