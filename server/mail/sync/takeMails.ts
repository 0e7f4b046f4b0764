import { setImmediate as nextTurn } from "node:timers/promises";
import { groupBy } from "common/groupBy";
import { BEGINNING_BYTES, FLAG, type OpenFolder } from "../servers/mail-server";
import { folderRow } from "../store/folders";
import { forgetSource, storedSource, storeMessage } from "../store/intake";
import { isAliasOf } from "../store/mailbox-rows";
import { AMONG, asList } from "../store/openStore";
import { relistMessages } from "../store/relist";
import { type CopyRow, type FolderRow, type MessageRow, toMessage } from "../store/rows";
import { markNextRun } from "../store/text-marks";
import { findSameMail } from "./findSameMail";
import type { MailboxSession } from "./mailbox-session";
import { type ReadMail, readMails } from "./readMails";
import { findSent, takeServersId, withFirstId } from "./withFirstId";

/** How far a mail server's clock may be behind ours. */
const CLOCK_SLACK_MS = 3_600_000;
const MINUTE_MS = 60_000;

/** Writing them into the database takes as long as storing one of them, so it gets a turn of its own. */
const GROUPS_IN_A_CHECKPOINT = 4;

/** Takes over the server's flags, but for those of which a change of ours is waiting. */
export function takeFlags({ store }: MailboxSession, folder: FolderRow, copy: CopyRow, onServer: number) {
  const keptHere = folder.keeps_keywords ? 0 : FLAG.important;
  const seen = (onServer & ~keptHere) | (copy.server_flags & keptHere);
  const waiting = copy.flags ^ copy.server_flags;
  const shown = (copy.flags & waiting) | (seen & ~waiting);
  if (seen === copy.server_flags) return false;
  store.run("UPDATE copies SET flags = ?, server_flags = ? WHERE id = ?", shown, seen, copy.id);
  return true;
}

/** Messages by their fingerprints. */
type Known = Map<string, number[]>;

/** This is a copy that we knew of without knowing where it is. */
function findAgain(session: MailboxSession, folder: FolderRow, copy: CopyRow, { uid, flags }: ReadMail) {
  const { store } = session;
  // A move that was cut short may have copied the mail and left the original: erasing that one completes it.
  if (copy.moving_to === folder.id && copy.uid !== null)
    store.run(
      `INSERT INTO copies (message, fingerprint, flags, server_folder, uid, server_flags)
      SELECT message, fingerprint, server_flags, server_folder, uid, server_flags FROM copies WHERE id = ?`,
      copy.id,
    );
  const sql = "UPDATE copies SET server_folder = ?, uid = ?, to_append = 0, moving_to = NULL WHERE id = ?";
  store.run(sql, folder.id, uid, copy.id);
  takeFlags(session, folder, copy, flags);
}

const circumstancesOf = ({ own, draft }: MessageRow, { time }: ReadMail) => ({
  time,
  own: Boolean(own),
  draft: Boolean(draft),
});

function renew({ store, mailbox }: MailboxSession, row: MessageRow, read: ReadMail) {
  const { mail } = read;
  // A server's copy of what one has sent lacks them.
  const bcc = row.own && mail.bcc.length === 0 ? toMessage(row).bcc : mail.bcc;
  storeMessage(
    store,
    mailbox,
    { ...mail, bcc },
    {
      ...circumstancesOf(row, read),
      thread: row.thread,
      replaces: row.id,
    },
  );
  if (mail.source) return row.id;
  // A small source is none of a large mail, but of a scanner's notice, which this replaces. Without an id, any may be
  // another mail's.
  const kept = row.own ? undefined : storedSource(store, row.id);
  const isSmall = kept?.files.length === 0 && kept.text.length < BEGINNING_BYTES;
  if (isSmall || !mail.messageId) forgetSource(store, row.id);
  return row.id;
}

/** Stores a mail that was taken for this message. It has the same labels, and sleeps as long. */
function setApart({ store, mailbox }: MailboxSession, row: MessageRow, read: ReadMail) {
  const message = storeMessage(store, mailbox, read.mail, circumstancesOf(row, read));
  const thread = "(SELECT thread FROM messages WHERE id = ?)";
  store.run(
    `INSERT OR IGNORE INTO thread_labels SELECT ${thread}, label FROM thread_labels WHERE thread = ?`,
    message,
    row.thread,
  );
  store.run(
    `UPDATE threads SET wake_at = (SELECT wake_at FROM threads WHERE id = ?) WHERE id = ${thread}`,
    row.thread,
    message,
  );
  return message;
}

const rowOf = ({ store }: MailboxSession, message: number) =>
  store.get<MessageRow>("SELECT * FROM messages WHERE id = ?", message) as MessageRow;

/** Whether it has no copy that was read rightly. */
const isMisread = ({ store }: MailboxSession, message: number) =>
  !store.get("SELECT 1 FROM copies WHERE message = ? AND id NOT IN (SELECT copy FROM rereads)", message);

const findKnown = ({ store }: MailboxSession, known: Known, read: ReadMail) =>
  findSameMail(store, read, known.get(read.mail.fingerprint));

const noteKnown = (known: Known, { mail }: ReadMail, message: number) =>
  known.set(mail.fingerprint, [...(known.get(mail.fingerprint) ?? []), message]);

/**
 * The first copy of a misread message to come again renews it, unless it turns out to be another mail. Gives the
 * messages that this changes.
 */
function readAgain(session: MailboxSession, copy: CopyRow, read: ReadMail, known: Known): number[] {
  const { store } = session;
  const { fingerprint } = read.mail;
  const row = rowOf(session, copy.message);
  const isSame = findSameMail(store, read, [row.id]) !== undefined;
  const message =
    isSame && isMisread(session, row.id)
      ? renew(session, row, read)
      : (findKnown(session, known, read) ?? setApart(session, row, read));
  noteKnown(known, read, message);
  store.run("UPDATE copies SET message = ?, fingerprint = ? WHERE id = ?", message, fingerprint, copy.id);
  store.run("DELETE FROM rereads WHERE copy = ?", copy.id);
  return [row.id, message];
}

/**
 * The message that this mail was before another program wrote into it, which keeps its time. Or the received copy of an
 * own mail, to which a server has added words.
 */
function findRewritten({ store }: MailboxSession, known: Known, { mail, time }: ReadMail, isOwn: boolean) {
  const others = known.get(mail.fingerprint);
  if (!others || isOwn) return others?.at(-1);
  // An older one may have held several.
  const sql = `SELECT id FROM messages WHERE id ${AMONG} AND time = ?
    AND NOT EXISTS (SELECT 1 FROM copies WHERE message = messages.id)
    AND NOT EXISTS (SELECT 1 FROM told_apart WHERE since > time)`;
  return store.get<{ id: number }>(sql, asList(others), time)?.id;
}

/** Whether another program has moved it out of a message that held several, or is about to remove what it was before. */
function hasBeenHere({ store, mailbox }: MailboxSession, known: Known, { mail, time }: ReadMail) {
  const others = known.get(mail.fingerprint);
  if (!others) return false;
  // Two that come in the same second may be read by two rounds.
  const isRead = time < (mailbox.syncedAt ?? 0) - MINUTE_MS;
  const hasTwin = store.get(`SELECT 1 FROM messages WHERE id ${AMONG} AND time = ?`, asList(others), time);
  return Boolean((isRead && hasTwin) || store.get("SELECT 1 FROM told_apart WHERE since > ?", time));
}

/** From now on this server is given time to file what is sent. Old mails do not tell what it does today. */
function noteSavesSent({ store, mailbox }: MailboxSession, folder: FolderRow, { time }: ReadMail) {
  if (time < store.now() - CLOCK_SLACK_MS) return;
  const sql = "UPDATE mailboxes SET server_saves_sent = 1 WHERE id = ? AND server_saves_sent = 0";
  if (!store.run(sql, mailbox.id)) return;
  // The push that has led here would append the next one.
  const postpone = "UPDATE copies SET due = max(due, ?) WHERE server_folder = ? AND to_append = 1";
  store.run(postpone, store.now() + MINUTE_MS, folder.id);
}

/** Programs that give all their mails one id have others there. */
const isThereTwice = ({ store }: MailboxSession, folder: FolderRow, message: number, { mail }: ReadMail) =>
  store.get(
    `SELECT 1 FROM messages JOIN copies ON message = messages.id
    WHERE messages.id = ? AND subject = ? AND server_folder = ? AND uid IS NOT NULL AND flags & ${FLAG.deleted} = 0`,
    message,
    mail.subject,
    folder.id,
  );

/** Gives the messages that are new here, the first fill's aside. */
function storeMails(session: MailboxSession, folder: FolderRow, mails: ReadMail[]): number[] {
  const { store, mailbox } = session;
  if (folder.role === "sent")
    for (const read of mails) if (takeServersId(session, folder, read)) noteSavesSent(session, folder, read);
  const fingerprints = asList(mails.map(({ mail }) => mail.fingerprint));
  const sought = groupBy(
    store.all<CopyRow>(
      `SELECT * FROM copies INDEXED BY copies_sought WHERE fingerprint ${AMONG} AND (uid IS NULL OR moving_to IS NOT NULL)
        AND (server_folder = ? AND uid IS NULL OR moving_to = ?) ORDER BY uid IS NOT NULL, id`,
      fingerprints,
      folder.id,
      folder.id,
    ),
    ({ fingerprint }) => fingerprint,
  );
  const held = new Map(
    store
      .all<CopyRow>(
        `SELECT * FROM copies WHERE server_folder = ? AND uid ${AMONG}`,
        folder.id,
        asList(mails.map(({ uid }) => uid)),
      )
      .map((copy) => [copy.uid, copy]),
  );
  const known: Known = new Map(
    store
      .all<{ fingerprint: string; ids: string }>(
        `SELECT fingerprint, json_group_array(id) AS ids FROM messages
        WHERE mailbox = ? AND fingerprint ${AMONG} GROUP BY fingerprint`,
        mailbox.id,
        fingerprints,
      )
      .map(({ fingerprint, ids }) => [fingerprint, JSON.parse(ids)]),
  );
  const made = new Map<number, ReadMail>();
  const touched: number[] = [];
  const draft = folder.role === "drafts";
  const holdsOwn = draft || folder.role === "sent";

  function takeSought(read: ReadMail) {
    const copies = sought.get(read.mail.fingerprint) ?? [];
    const messages = copies.map(({ message }) => message);
    const same = findSameMail(store, read, messages);
    return same && copies.splice(messages.indexOf(same), 1)[0];
  }

  for (const read of mails) {
    const { uid, flags, time, mail } = read;
    const misread = held.get(uid);
    if (misread) {
      touched.push(...readAgain(session, misread, read, known));
      continue;
    }
    const copy = flags & FLAG.deleted ? undefined : takeSought(read);
    if (copy) {
      findAgain(session, folder, copy, read);
      touched.push(copy.message);
      continue;
    }
    let message = findKnown(session, known, read) ?? findRewritten(session, known, read, holdsOwn);
    if (message === undefined) {
      // Anybody can write our address into a mail that we receive.
      const isReceived = folder.role === "inbox" || folder.role === "spam";
      const own = holdsOwn || (!isReceived && isAliasOf(mailbox, mail.from.address));
      const stored = folder.role === "sent" ? withFirstId(session, read) : mail;
      if (stored !== mail) noteSavesSent(session, folder, read);
      message = storeMessage(store, mailbox, stored, { time, own, draft });
      const isOld = hasBeenHere(session, known, read);
      noteKnown(known, read, message);
      if (!isOld) made.set(message, read);
    } else {
      // Another program may have moved it before it was read again, and the mark went with its copy.
      const row = isMisread(session, message) ? rowOf(session, message) : undefined;
      if (row && !row.form) renew(session, row, { ...read, time: row.time });
      if (holdsOwn && !(flags & FLAG.deleted))
        store.run("UPDATE messages SET own = 1, draft = ? WHERE id = ?", Number(draft), message);
      if (folder.role === "sent" && (isThereTwice(session, folder, message, read) || findSent(session, read)))
        noteSavesSent(session, folder, read);
    }
    store.run(
      "INSERT INTO copies (message, fingerprint, folder, server_folder, uid, flags, server_flags) VALUES (?, ?, ?, ?, ?, ?, ?)",
      ...[message, mail.fingerprint, folder.id, folder.id, uid, flags, flags],
    );
    touched.push(message);
  }

  for (const [id, { uid, flags }] of made)
    if (uid <= (folder.fill_uid ?? 0) || flags & FLAG.deleted) made.delete(id);
  store.run(
    `UPDATE threads SET wake_at = NULL WHERE id IN (SELECT thread FROM messages WHERE id ${AMONG} AND draft = 0)`,
    asList(made.keys()),
  );
  relistMessages(store, touched);
  return [...made.keys()];
}

/** Of these new messages, those that have arrived. They are noted down, so that a kill skips no rule. */
function noteArrivals({ store, mailbox }: MailboxSession, ids: number[]) {
  const rows = store.all<MessageRow>(
    `SELECT * FROM messages WHERE id ${AMONG} AND place IN ('inbox', 'archive') AND own = 0 AND time >= ? ORDER BY time, id`,
    asList(ids),
    // Old mail that another program brings in has not arrived.
    mailbox.connectedAt - CLOCK_SLACK_MS,
  );
  const arrived = rows.filter((row) => !isAliasOf(mailbox, row.sender_address)).map(toMessage);
  for (const { id } of arrived) store.run("INSERT INTO arrivals VALUES (?)", id);
  return arrived;
}

/** Fetches these mails and stores them, a few in each transaction. */
export async function takeMails(session: MailboxSession, folderId: number, open: OpenFolder, uids: number[]) {
  const { store } = session;
  let unwritten = 0;
  for await (const mails of readMails(open, uids)) {
    await nextTurn();
    // What a power cut takes of this is fetched again.
    const { made, arrived } = store.withoutFlush(() =>
      session.write(() => {
        markNextRun(store);
        const made = storeMails(session, folderRow(store, folderId), mails);
        return { made, arrived: made.length > 0 ? noteArrivals(session, made) : [] };
      }),
    );
    session.received += made.length;
    session.events.changedBySync(session.mailbox.owner);
    for (const message of arrived) {
      session.events.arrived(message);
      if (!store.get("SELECT 1 FROM sources WHERE message = ?", message.id))
        session.onLargeArrival(message.id);
    }
    await nextTurn();
    if (++unwritten < GROUPS_IN_A_CHECKPOINT) continue;
    unwritten = 0;
    store.checkpoint();
    await nextTurn();
  }
}
