/*
 * Brings the stored summaries of threads and messages, and the rows of `listings`, in line with
 * the copies. One query reads all threads with their copies and labels as JSON, `describeThread`
 * judges each, and the results go back as JSON arrays that a fixed number of statements unpack. It
 * reads the state as it is, so all changes to copies, labels and wake times must be made before
 * the call.
 */
import { FLAG } from "../servers/mail-server";
import { describeThread, type ShownCopy } from "./describeThread";
import { AMONG, asList, type Store } from "./openStore";

/**
 * Rewrites all that follows from the copies and labels of these threads. Every transaction that touches a thread ends
 * with it. A few statements serve any number of threads, which is what keeps a first fill quick.
 */
export function relist(store: Store, touched: Iterable<number>) {
  // The set drops repeated threads, which callers may well pass.
  const ids = asList(new Set(touched));
  if (ids === "[]") return;
  const threads = store.all<{
    id: number;
    mailbox: number;
    wake_at: number | null;
    copies: string;
    labels: string;
  }>(
    `SELECT id, mailbox, wake_at,
      (SELECT json_group_array(json_object('message', message, 'time', time, 'draft', draft, 'category', category,
          'folder', folder, 'role', role, 'flags', flags))
        FROM messages JOIN copies ON copies.message = messages.id JOIN folders ON folders.id = copies.folder
        WHERE messages.thread = threads.id AND flags & ${FLAG.deleted} = 0) AS copies,
      (SELECT json_group_array(label) FROM thread_labels WHERE thread = threads.id) AS labels
    FROM threads WHERE id ${AMONG}`,
    ids,
  );
  // Each entry is an array that the statements below read by position (`value ->> 0` and so on),
  // so the order here and there must change together.
  const rows = { threads: [] as unknown[], messages: [] as unknown[], listings: [] as unknown[] };
  for (const { id, mailbox, wake_at, copies, labels } of threads) {
    // Only whether a wake time is set matters here, not whether it has passed.
    const shown = describeThread(JSON.parse(copies) as ShownCopy[], JSON.parse(labels), wake_at !== null);
    // The outer spaces put every label between two spaces, so ` folder-1 ` can be told from `
    // folder-12 `. If nothing is shown, the undefined `latest` becomes null in JSON and clears the
    // column.
    rows.threads.push([id, ` ${shown?.labelIds.join(" ") ?? ""} `, shown?.latest.id, shown?.total ?? 0]);
    // Its messages are missing from the rows then, and the third update below hides them.
    if (!shown) continue;
    for (const { id, place, unread, starred, important } of shown.messages)
      rows.messages.push([id, place, unread, starred, important]);
    // `id` is the thread's again here; the loop above has its own.
    for (const list of shown.lists) rows.listings.push([mailbox, list, shown.latest.time, id, shown.unread]);
  }

  store.run(
    `UPDATE threads SET tags = value ->> 1, latest = value ->> 2, total = value ->> 3
    FROM json_each(?) WHERE threads.id = value ->> 0`,
    JSON.stringify(rows.threads),
  );
  const messages = JSON.stringify(rows.messages);
  // JSON true and false arrive as 1 and 0. A message that is shown again loses its `gone_at`.
  store.run(
    `UPDATE messages SET place = value ->> 1, unread = value ->> 2, starred = value ->> 3, important = value ->> 4,
      gone_at = NULL
    FROM json_each(?) WHERE messages.id = value ->> 0`,
    messages,
  );
  // Covers the messages of these threads that have no shown copy. `coalesce` keeps the time when a
  // message first went, however often its thread is relisted.
  store.run(
    `UPDATE messages SET place = NULL, unread = 0, starred = 0, important = 0, gone_at = coalesce(gone_at, ?)
    WHERE thread ${AMONG} AND id NOT IN (SELECT value ->> 0 FROM json_each(?))`,
    store.now(),
    ids,
    messages,
  );
  // Before the insert, or lists that a thread has left would still hold it.
  store.run(`DELETE FROM listings WHERE thread ${AMONG}`, ids);
  store.run(
    "INSERT INTO listings SELECT value ->> 0, value ->> 1, value ->> 2, value ->> 3, value ->> 4 FROM json_each(?)",
    JSON.stringify(rows.listings),
  );
}

/**
 * Finds the threads through the messages, whose rows must still exist; their copies may be gone
 * already.
 */
export const relistMessages = (store: Store, messages: Iterable<number>) =>
  relist(
    store,
    store
      .all<{ thread: number }>(`SELECT thread FROM messages WHERE id ${AMONG}`, asList(messages))
      .map(({ thread }) => thread),
  );
