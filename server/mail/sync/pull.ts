import { digester } from "../mime/digester";
import type { OpenFolder } from "../servers/mail-server";
import { folderRow } from "../store/folders";
import { AMONG, asList } from "../store/openStore";
import { relistMessages } from "../store/relist";
import type { CopyRow } from "../store/rows";
import { type MailboxSession, openFolder } from "./mailbox-session";
import { takeFlags, takeMails } from "./takeMails";

/** The newest mails of every folder come before the older ones of any. */
const FIRST_PAGE = 50;
export const BATCH = 200;
/** So long whatever else is asked for waits for the fill, be the server quick or slow. */
const FILL_MS = 250;
/** Over a distant line longer, or most of the time would go by before the first mail of a batch comes. */
const LONGEST_FILL_MS = 1000;
const MAILS_TO_WAY = 4;
const FEWEST = 20;
const MOST = 1000;
/** Fewer mails are parsed before a second thread has started. */
const WORTH_A_THREAD = 2000;

export const batchesOf = <Item>(items: Item[], size = BATCH) =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );

function setBacklog(session: MailboxSession, folder: number, uids: number[]) {
  if (uids.length > 0) return void session.backlog.set(folder, uids);
  session.backlog.delete(folder);
  if (
    session.write(() =>
      session.store.run("UPDATE folders SET filled = 1 WHERE id = ? AND filled = 0", folder),
    )
  )
    session.events.changedBySync(session.mailbox.owner);
}

function dropCopies(session: MailboxSession, where: string, ...values: (string | number)[]) {
  const { store } = session;
  const messages = store.all<{ message: number }>(`SELECT message FROM copies WHERE ${where}`, ...values);
  if (messages.length === 0) return;
  session.write(() => {
    store.run(`DELETE FROM copies WHERE ${where}`, ...values);
    relistMessages(
      store,
      messages.map(({ message }) => message),
    );
  });
  session.events.changedBySync(session.mailbox.owner);
}

async function pullFlags(session: MailboxSession, id: number, open: OpenFolder, hasCopies: boolean) {
  const { store } = session;
  const folder = folderRow(store, id);
  if (open.modseq !== null && open.modseq === folder.modseq) return;
  const onServer = hasCopies ? await open.flags(open.modseq === null ? null : folder.modseq) : [];
  const changed = session.write(() => {
    const differing = store.all<CopyRow & { found: number }>(
      `SELECT copies.*, value ->> 1 AS found FROM json_each(?) CROSS JOIN copies
      WHERE server_folder = ? AND uid = value ->> 0 AND server_flags != value ->> 1`,
      JSON.stringify(onServer.map(({ uid, flags }) => [uid, flags])),
      id,
    );
    const messages = differing
      .filter((copy) => takeFlags(session, folder, copy, copy.found))
      .map(({ message }) => message);
    relistMessages(store, messages);
    store.run("UPDATE folders SET modseq = ? WHERE id = ?", open.modseq, id);
    return messages.length > 0;
  });
  if (changed) session.events.changedBySync(session.mailbox.owner);
}

interface Difference {
  /** Newest first. */
  missing: number[];
  /** Of those that we have. */
  misread: number[];
  gone: number[];
  hasCopies: boolean;
  newest: number;
}

async function compareAll({ store }: MailboxSession, id: number, open: OpenFolder): Promise<Difference> {
  const onServer = (await open.uids()).sort((a, b) => b - a);
  const stored = store.get<{ uids: string }>(
    "SELECT json_group_array(uid) AS uids FROM copies WHERE server_folder = ? AND uid IS NOT NULL",
    id,
  );
  const ours = new Set<number>(JSON.parse(stored?.uids ?? "[]"));
  const hasCopies = ours.size > 0;
  const rereads = store.all<{ uid: number }>(
    `SELECT uid FROM rereads CROSS JOIN copies ON copies.id = copy
    WHERE server_folder = ? AND uid IS NOT NULL ORDER BY uid DESC`,
    id,
  );
  // What remains of ours is gone.
  const missing = onServer.filter((uid) => !ours.delete(uid));
  const misread = rereads.map(({ uid }) => uid).filter((uid) => !ours.has(uid));
  return { missing, misread, gone: [...ours], hasCopies, newest: onServer[0] ?? 0 };
}

/**
 * Asks only for what has come after our newest mail, and is content if the count then adds up. It also does when one
 * mail has left and we lack another, older one: so never while a copy is sought, and never in a whole round.
 */
async function compareEnd(
  session: MailboxSession,
  id: number,
  open: OpenFolder,
): Promise<Difference | undefined> {
  const ours = session.store.get<{ count: number; newest: number | null; seeks: number }>(
    `SELECT (SELECT count(*) FROM copies WHERE server_folder = ?1) AS count,
      (SELECT max(uid) FROM copies WHERE server_folder = ?1) AS newest,
      EXISTS (SELECT 1 FROM copies INDEXED BY copies_sought
        WHERE (uid IS NULL OR moving_to IS NOT NULL) AND ?1 IN (server_folder, moving_to)) AS seeks`,
    id,
  );
  if (!ours?.newest || ours.seeks || session.backlog.has(id)) return undefined;
  const missing = (await open.uids(ours.newest)).sort((a, b) => b - a);
  if (ours.count + missing.length !== open.count()) return undefined;
  return { missing, misread: [], gone: [], hasCopies: true, newest: missing[0] ?? ours.newest };
}

/** Brings one folder up to date, all but what is left to the fill. Says whether mails have left it. */
export async function pull(
  session: MailboxSession,
  id: number,
  { isQuick = false } = {},
): Promise<{ open: OpenFolder; hasLost: boolean }> {
  const { store } = session;
  const open = await openFolder(session, id);
  const { missing, misread, gone, hasCopies, newest } =
    (isQuick && (await compareEnd(session, id, open))) || (await compareAll(session, id, open));
  if (gone.length > 0) dropCopies(session, `server_folder = ? AND uid ${AMONG}`, id, asList(gone));
  await pullFlags(session, id, open, hasCopies);

  const fillUid = folderRow(store, id).fill_uid ?? newest;
  session.write(() =>
    store.run("UPDATE folders SET fill_uid = ? WHERE id = ? AND fill_uid IS NULL", fillUid, id),
  );
  const now = missing.filter((uid) => uid > fillUid).length + FIRST_PAGE;
  for (const uids of batchesOf(missing.slice(0, now))) await takeMails(session, id, open, uids);
  setBacklog(session, id, [...missing.slice(now), ...misread]);

  // What was looked for here and has not been found is not here.
  if (!session.backlog.has(id))
    dropCopies(session, "server_folder = ? AND uid IS NULL AND to_append = 0", id);
  session.write(() =>
    store.run(
      "UPDATE copies INDEXED BY copies_sought SET moving_to = NULL WHERE (uid IS NULL OR moving_to IS NOT NULL) AND moving_to = ?",
      id,
    ),
  );
  return { open, hasLost: gone.length > 0 };
}

/** One batch of the first fill. What it has stored is how far it has come, also after a restart. */
export async function fillBatch(session: MailboxSession, folder: number) {
  // Opening a large folder is more work for a server than a batch, and UIDs hold for as long as it stays open.
  const open = session.opened?.id === folder ? session.opened.open : await openFolder(session, folder);
  const uids = session.backlog.get(folder);
  // The folder's UIDs have changed under us.
  if (!uids) return void (await pull(session, folder));
  if (uids.length > WORTH_A_THREAD) digester.expectMany();
  const batch = uids.slice(0, session.fillAtOnce);
  const began = performance.now();
  let firstCame = began;
  const timed: OpenFolder = {
    ...open,
    async *fetch(wanted) {
      for await (const mail of open.fetch(wanted)) {
        if (firstCame === began) firstCame = performance.now();
        yield mail;
      }
    },
  };
  await takeMails(session, folder, timed, batch);
  setBacklog(session, folder, uids.slice(batch.length));
  const wanted = Math.max(FILL_MS, Math.min((firstCame - began) * MAILS_TO_WAY, LONGEST_FILL_MS));
  const inTime = (batch.length * wanted) / (performance.now() - firstCame);
  session.fillAtOnce = Math.round(Math.min(Math.max(inTime, FEWEST), MOST));
}

/** For a folder that the server lists and does not let us read. */
export const giveUpFill = (session: MailboxSession, folder: number) => setBacklog(session, folder, []);
