import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ReadingBook, ReadingItem } from "common/reading";
import { afterEach, beforeEach, expect, test } from "vitest";
import { AGENT_RESOURCES, AGENT_TOOLS } from "../agent-tools";
import { createOutages } from "../outside";
import { currentCode, heldBooks, playedAccount } from "../outside/weread";
import { startBackend } from "../testing";
import { syncOf } from "./sync";
import { connectedReader } from "./testing";

// Half past midnight on the first of March at UTC+08:00, a Saturday.
const NOW = new Date("2025-02-28T16:30:00Z");

/**
 * Not constants, because the restart test puts a second server and client in their place, which
 * the clean-up must then close.
 */
let server: ReturnType<typeof startBackend>;
let call: Awaited<ReturnType<typeof connectedReader>>;
beforeEach(async () => {
  server = startBackend(NOW);
  call = await connectedReader(server);
});
afterEach(async () => {
  // The workers stop before the server closes, so no job is left writing to closed data.
  await syncOf(server.backend).stop();
  server.close();
});

const workspace = async () => (await call("GET /reading/workspace")).body;
const bookOf = async (id: string): Promise<ReadingBook> =>
  (await workspace()).books.find((book: ReadingBook) => book.external_id === id);
/**
 * Polls until the job has the named fields with these values; other fields are not compared.
 */
const jobReaches = (job: object) =>
  expect.poll(async () => (await call("GET /reading/workspace/sync")).body).toMatchObject(job);

/**
 * Follows next_cursor down to the last page, so the items come newest first.
 */
async function allItems(query = "") {
  const items: ReadingItem[] = [];
  for (let before = ""; ; ) {
    const { body } = await call(`GET /reading/workspace/items?${query}${before}`);
    items.push(...body.items);
    if (body.next_cursor === null) return items;
    // Empty for the first page, then for example "&before=171".
    before = `&before=${body.next_cursor}`;
  }
}

test("only the desk's code connects, and it is neither shown nor stored in the clear", async () => {
  // A second user who has not connected.
  const other = server.enter("chenyu");
  const code = currentCode(server.backend, call.userId);
  // The first code is not one of the desk's; the second is genuine but belongs to the other
  // reader.
  for (const [api_key, reason] of [
    ["real-0123456789", "只接受模拟服务台"],
    [code, "授权码无效"],
  ] as const) {
    const refusal = await other("POST /reading/connection", { api_key });
    expect(refusal).toMatchObject({ status: 409, body: { error: expect.stringContaining(reason) } });
  }
  expect((await other("GET /reading/connection")).body).toMatchObject({ connected: false, stand_in: true });
  // Without a connection a sync is refused before any job is made.
  expect((await other("POST /reading/workspace/sync", {})).status).toBe(409);

  expect((await call("POST /reading/sync")).body).toEqual({ books: 12 });
  const { body } = await call("GET /reading/connection");
  // The panel shows WeRead's local time, eight hours ahead of 16:30Z, while the workspace below
  // gives the stored instant unchanged.
  expect(body).toMatchObject({ connected: true, last_sync_at: "2025-03-01 00:30", last_error: null });
  expect((await workspace()).connection.last_sync_at).toBe(NOW.toISOString());
  // The write-ahead log is read too, since the latest writes may not have reached the main
  // database file.
  const onDisk = ["records.db", "records.db-wal"].map((name) =>
    readFileSync(join(server.backend.folder, name)),
  );
  expect([JSON.stringify(body), ...onDisk].some((place) => place.includes(code))).toBe(false);

  expect((await call("DELETE /reading/connection")).body.status).toBe("disconnected");
  // Disconnecting takes away the code, not the books and notes already fetched.
  expect((await workspace()).books).toHaveLength(12);
  expect(await allItems()).toHaveLength(200);
});

test("a second sync doubles nothing, keeps own tags, and keeps what has left WeRead", async () => {
  await call("POST /reading/sync");
  const before = await allItems();
  // The newest item, which is the last note of demo-12, the book fetched last.
  const tagged = before[0] as ReadingItem;
  const { body } = await call(`PUT /reading/items/${tagged.id}/tags`, {
    tags: [" 复盘", "", "#复盘", "#", "Map"],
  });
  expect(body).toEqual({ tags: ["复盘", "Map"] });

  // Reading on in demo-1 adds one highlight, which takes its count from 21 to 22.
  await call.atDesk("read", { book: "demo-1" });
  await call.atDesk("remove", { book: "demo-2" });
  // Shortens the book's notes by one, so the tagged last note leaves WeRead.
  playedAccount(server.backend, call.userId).changeBook("demo-12", { notes: 10 });
  await call("POST /reading/sync");

  // The new note has the highest id and heads the list. All others must keep their ids, which
  // shows that they were updated and not made again.
  const [added, ...known] = await allItems();
  expect(known.map(({ id }) => id)).toEqual(before.map(({ id }) => id));
  expect(await bookOf("demo-1")).toMatchObject({ id: added?.book_id, progress: 84, highlight_count: 22 });
  expect(await bookOf("demo-2")).toMatchObject({ source_removed: true, thought_count: 6 });
  // The 24 notes of the removed demo-2 and the one that demo-12 lost.
  expect(known.filter((item) => item.source_removed)).toHaveLength(24 + 1);
  // The query is "#map": the sign is cut and the case ignored, and the tags have outlived the
  // note's removal.
  expect(await allItems("q=%23map")).toMatchObject([
    { id: tagged.id, tags: ["复盘", "Map"], source_removed: 1 },
  ]);
});

test("notes are found by text, book and type, by their owner alone, and exported by chapter", async () => {
  await call("POST /reading/sync");
  const all = await allItems();
  const { id } = await bookOf("demo-1");
  // Repeats the search by hand over content and passage; no item has tags yet, so these two are
  // enough.
  const holds = (item: ReadingItem) => `${item.content} ${item.abstract}`.includes("早市");
  // Pages of seven make the search cross page borders, where an item could be lost or doubled.
  expect(await allItems("q=早市&limit=7")).toEqual(all.filter(holds));
  expect(await allItems(`q=&book_id=${id}&type=thought`)).toEqual(
    all.filter((item) => item.book_id === id && item.item_type === "thought"),
  );

  const { title, content } = (await call(`GET /reading/workspace/books/${id}/export`)).body;
  // The 21 highlights and 7 thoughts add up to the 28 notes of demo-1.
  expect(content.startsWith(`# ${title}\n\n林晚舟 · 21 条划线 · 7 条想法\n\n## 序\n\n> 【模拟】`)).toBe(true);
  expect(content.match(/^想法：/gm)).toHaveLength(7);

  // The stranger is connected, so the sync route below must answer 404 for the foreign book and
  // not 409 for a missing connection.
  const stranger = await connectedReader(server, "chenyu");
  expect((await stranger(`GET /reading/workspace/items?q=早市&book_id=${id}`)).body.items).toEqual([]);
  for (const [route, body] of [
    [`GET /reading/books/${id}`],
    [`GET /reading/workspace/books/${id}/export`],
    [`PUT /reading/items/${all[0]?.id}/tags`, { tags: [] }],
    ["POST /reading/workspace/sync", { book_id: id }],
    ["POST /reading/workspace/official/popular", { book_id: id }],
    ["POST /reading/year-records", { year: 2025, title: "别人的书", book_id: id }],
  ] as const) {
    expect((await stranger(route, body)).status, route).toBe(404);
  }
});

test("a job is paused, resumed, and goes on after a restart of the server", async () => {
  // Three books are answered and the fourth is held back, which keeps the job running at a known
  // point.
  heldBooks(server.backend).allowed.set(call.userId, 3);
  const { id } = (await call("POST /reading/workspace/sync", {})).body;
  await jobReaches({ status: "running", total: 12, completed: 3 });
  // The notes of the first three books, 61 in all, are stored while the job is still going.
  expect(await allItems()).toHaveLength(28 + 24 + 9);
  // Starting again during a running job gives that same job, not a second one.
  expect((await call("POST /reading/workspace/sync", {})).body).toMatchObject({ id, completed: 3 });

  expect((await call("POST /reading/workspace/sync/pause")).body).toMatchObject({ status: "paused" });
  // The new number counts from here: two more books after the three bring the job to 5.
  heldBooks(server.backend).allowed.set(call.userId, 2);
  await call("POST /reading/workspace/sync", { resume: true });
  await jobReaches({ id, status: "running", completed: 5 });

  // Stopping leaves the record as running, and that is how resumeAll recognises the job after the
  // restart.
  await syncOf(server.backend).stop();
  server.backend.data.close();
  // The same folder brings back the records. The hold was set on the old backend, so the remaining
  // seven books now come freely.
  server = startBackend(NOW, server.backend.folder);
  call = server.client(call.token) as typeof call;
  syncOf(server.backend).resumeAll();
  await jobReaches({ id, status: "completed", completed: 12 });
  expect(await allItems()).toHaveLength(200);
});

test("a paused sync of the shelf is still there after one book was fetched between", async () => {
  heldBooks(server.backend).allowed.set(call.userId, 3);
  await call("POST /reading/workspace/sync", {});
  await jobReaches({ status: "running", completed: 3 });
  await call("POST /reading/workspace/sync/pause");
  // Lifted so that the single book can be fetched while the shelf's job is paused.
  heldBooks(server.backend).allowed.delete(call.userId);

  const last = await bookOf("demo-12");
  const single = (await call("POST /reading/workspace/sync", { book_id: last.id })).body;
  expect(single).toMatchObject({ status: "queued", total: 1 });
  // Once the single book is done, the shelf's job is back with its own counts, still paused.
  await jobReaches({ status: "paused", total: 12, completed: 3 });
  // Shows that the book was really fetched in between.
  expect((await bookOf("demo-12")).last_detail_sync_at).toBe(NOW.toISOString());

  await call("POST /reading/workspace/sync", { resume: true });
  await jobReaches({ status: "completed", total: 12, completed: 12 });
  // demo-12 was still pending and is fetched a second time, which must not double its notes.
  expect(await allItems()).toHaveLength(200);
});

test("withheld books, an outage and an expired code each end as what they are", async () => {
  await call.atDesk("withhold");
  // A partial sync is not an error for this route; its outcome is read from the workspace below.
  await call("POST /reading/sync");
  // The two withheld books, which with the 10 completed make up the shelf of 12.
  const errors = [{ title: "【模拟】把事情做小" }, { title: "【模拟】写给自己的信" }];
  expect(await workspace()).toMatchObject({
    sync: { status: "partial", completed: 10, errors },
    connection: { status: "error", last_error: "有 2 本书未能更新" },
  });

  await call.atDesk("give");
  createOutages(server.backend).set(call.userId, "reading", true);
  // Resuming puts the two failed books back into the queue. An outage is no fault of a single
  // book, so it fails the whole job.
  await call("POST /reading/workspace/sync", { resume: true });
  await jobReaches({ status: "failed", last_error: "微信读书暂时无法访问，请稍后重试" });
  createOutages(server.backend).set(call.userId, "reading", false);
  await call("POST /reading/workspace/sync", { resume: true });
  // Only the two missing books are fetched, and the count goes from 10 to 12.
  await jobReaches({ status: "completed", completed: 12, errors: [] });
  expect((await workspace()).connection).toMatchObject({ status: "connected", last_error: null });

  await call.atDesk("expire");
  // Moves the clock on, so that a failed sync which wrote its time would be noticed below.
  server.passTime(60_000);
  expect(await call("POST /reading/sync")).toMatchObject({
    status: 502,
    body: { error: "微信读书授权已过期，请重新连接" },
  });
  // The time is still that of the last sync that brought something.
  const connection = { connected: false, status: "expired", last_sync_at: NOW.toISOString() };
  expect(await workspace()).toMatchObject({ connection, sync: { status: "failed" } });
  await call.connect();
  // After connecting anew, the failed job of the expired code is gone.
  expect(await workspace()).toMatchObject({ connection: { status: "connected" }, sync: null });
});

test("statistics begin at WeRead's midnight, and reviews come page by page", async () => {
  const ask = async (kind: string, input: object) =>
    (await call(`POST /reading/workspace/official/${kind}`, input)).body.data;
  // The keys of readTimes are Unix seconds, hence the factor of 1000.
  const periods = async (mode: string, baseTime = 0) =>
    Object.keys((await ask("stats", { mode, baseTime })).readTimes).map((key) =>
      new Date(+key * 1000).toISOString(),
    );
  // At half past midnight on the first, the month has a single day so far, and it began at 16:00Z
  // the day before.
  expect(await periods("monthly")).toEqual(["2025-02-28T16:00:00.000Z"]);
  // Monday, 24 February, at midnight in UTC+08:00.
  expect((await periods("weekly"))[0]).toBe("2025-02-23T16:00:00.000Z");
  expect(await periods("annually", Date.parse("2024-06-01") / 1000)).toHaveLength(12);

  await call("POST /reading/sync");
  const { id } = await bookOf("demo-1");
  // Asks for what follows the tenth review; 11 and 12 are the last, so nothing more is announced.
  const last = await ask("reviews", { book_id: id, reviewListType: "0", maxIdx: 10 });
  expect(last).toMatchObject({ reviews: [{ idx: 11 }, { idx: 12 }], reviewsHasMore: false });
});

test("the agent finds a book by what was marked in it, and reads its notes as foreign text", async () => {
  await call("POST /reading/sync");
  const { backend } = server;
  const [item] = await allItems();
  // A tag found nowhere else, so a hit can come only from this item.
  await call(`PUT /reading/items/${item?.id}/tags`, { tags: ["独一无二"] });

  const books = AGENT_RESOURCES.rows(backend).find(({ type }) => type === "reading_book");
  const found = books?.search(backend, call.userId, "独一无二");
  // Here the link opens the book, while the note search below links to the item itself.
  expect(found).toMatchObject([{ url: `/reading?book=${item?.book_id}`, isForeign: true }]);
  expect(found?.[0]?.text()).toContain(item?.content);

  const tool = AGENT_TOOLS.rows(backend).find(({ name }) => name === "search_reading_notes");
  const prepared = tool?.prepare(
    { backend, user: call.userId, run: "", requests: [] },
    { query: "独一无二" },
  );
  // The check for run narrows the type, since prepare may also give a result that cannot be run.
  expect(prepared && "run" in prepared && prepared.run().rows).toMatchObject([
    { id: item?.book_id, url: `/reading?item=${item?.id}`, isForeign: true },
  ]);
});
