/*
 * Runs the reading store against a mocked API and fake timers, so that each test decides when the
 * server answers and in what order. Before each test the store is started, its workspace and first
 * page of items are loaded, and the call records are cleared. Some answers are held back with
 * createCall and released once the state has moved on. The assertions then read the store's state
 * and the recorded calls.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall } from "@/core/testing";
import { createReadingStore, type ReadingStore } from "./store";

/**
 * vi.mock is lifted above the imports, so the functions that its factory uses have to be created
 * by vi.hoisted.
 */
const server = vi.hoisted(() => ({
  get: vi.fn(),
  items: vi.fn(),
  sync: vi.fn(),
  syncStatus: vi.fn(),
  pause: vi.fn(),
  official: vi.fn(),
}));
vi.mock("@/core/api", () => ({
  readingWorkspaceApi: server,
  // Calls straight through, so reloadWorkspace reaches server.get without any cache in between.
  fresh: (read: () => unknown) => read(),
  clearRequestCache() {},
}));

const job = (status: string, completed = 0) => ({ id: 1, status, total: 12, completed });
const page = (ids: number[], next_cursor: number | null = null) => ({
  items: ids.map((id) => ({ id })),
  next_cursor,
});
const workspace = (sync: unknown = null) => ({ connection: { connected: true }, books: [], sync });
const pass = vi.advanceTimersByTimeAsync;

let store: ReadingStore;
let stop: () => void;
beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal("document", { hidden: false });
  vi.resetAllMocks();
  server.get.mockResolvedValue(workspace());
  server.items.mockResolvedValue(page([9, 8], 8));
  store = createReadingStore("notes", { error: vi.fn(), success: vi.fn(), info: vi.fn() });
  stop = store.start();
  await store.loadWorkspace();
  await pass(200);
  // Clears the recorded calls but keeps the default answers, so the tests count from zero while
  // get and items still resolve.
  vi.clearAllMocks();
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("typing asks once, and a page of the search before it is dropped", async () => {
  const older = createCall();
  server.items.mockReturnValueOnce(older.promise).mockResolvedValueOnce(page([3]));
  void store.loadMoreItems();
  // Both narrowings fall within one wait: no request for the first text may appear in the calls
  // below.
  for (const searchText of ["河", "河水"]) store.narrow({ searchText });
  await pass(200);
  older.answer(page([7, 6], 6));
  await pass(0);

  expect(server.items.mock.calls.map(([query]) => query)).toEqual([{ q: "", before: 8 }, { q: "河水" }]);
  expect(store.getState()).toMatchObject({ items: [{ id: 3 }], nextCursor: null, loadingMore: false });
});

test("the poll reloads only on progress, outlasts a failure, and brings the notes at the end", async () => {
  server.sync.mockResolvedValue(job("running"));
  await store.startSync();
  // Lets one poll interval pass. The workspace carries the same job as the poll, since
  // loadWorkspace hands the sync of its answer to takeJob. The result is the number of workspace
  // loads so far and whether the notes are being queried.
  async function tick(answer: ReturnType<typeof job>) {
    server.syncStatus.mockResolvedValueOnce(answer);
    server.get.mockResolvedValue(workspace(answer));
    await pass(1800);
    return [server.get.mock.calls.length, store.getState().isQuerying];
  }

  // Progress stays at 12:0, so poll returns before any reload.
  expect(await tick(job("running"))).toEqual([0, false]);
  server.syncStatus.mockRejectedValueOnce(new Error("网络连接失败"));
  await pass(1800);
  expect(store.getState().pageError).toBe("网络连接失败");
  // Progress is still 12:0, but the pageError left by the failure makes poll query the notes and
  // reload.
  expect(await tick(job("running"))).toEqual([1, true]);
  expect(store.getState().pageError).toBe("");
  // 12:0 becomes 12:5, which reloads the workspace. The notes are left alone because two items are
  // already shown.
  expect(await tick(job("running", 5))).toEqual([2, false]);
  expect(await tick(job("completed", 12))).toEqual([3, true]);
  await pass(10_000);
  // Four ticks and the failed poll make five; the ten seconds after the end add none.
  expect(server.syncStatus).toHaveBeenCalledTimes(5);
});

test("a search that finds nothing is not taken for the failed one before it", async () => {
  server.items.mockRejectedValueOnce(new Error("网络连接失败")).mockResolvedValue(page([]));
  store.narrow({ searchText: "河" });
  await pass(200);
  expect(store.getState().pageError).toBe("网络连接失败");
  store.narrow({ searchText: "河水" });
  await pass(200);
  expect(store.getState()).toMatchObject({ pageError: "", items: [] });
});

test("answers from before a pause do not set the job running again", async () => {
  const [status, load] = [createCall(), createCall()];
  server.sync.mockResolvedValue(job("running"));
  server.syncStatus.mockReturnValue(status.promise);
  // The first reload is held in load and later ones stay pending, so only the pause and the two
  // late answers can set the job.
  server.get.mockReturnValueOnce(load.promise).mockReturnValue(createCall().promise);
  server.pause.mockResolvedValue(job("paused", 3));
  await store.startSync();
  await pass(1800);
  void store.reloadWorkspace();
  await store.pauseSync();
  status.answer(job("running", 2));
  load.answer(workspace(job("running", 2)));
  await pass(0);
  expect(store.getState().job).toEqual(job("paused", 3));
});

test("public data that comes after a change of tab is dropped", async () => {
  const reviews = createCall();
  server.official.mockReturnValue(reviews.promise);
  void store.loadOfficialData("reviews", { book_id: 1 });
  store.showDetailTab("chapters");
  reviews.answer({ data: { reviews: [{ idx: 1 }] } });
  await pass(0);
  expect(store.getState()).toMatchObject({ officialData: null, officialLoading: false });
});
