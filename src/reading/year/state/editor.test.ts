/*
 * Runs the real editor on a real plan, with the API module replaced by mocks. Requests are
 * answered by hand through createCall, so a test can change the editor while an answer is still on
 * its way. The cases check that a late answer leaves alone what has happened since.
 */
import type { ReadingBook } from "common/reading";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall, memoryStorage } from "@/core/testing";
import { EMPTY_YEAR_RECORD, type ShownRecord } from "../../rules/year";
import { createEditor, type Editor } from "./editor";
import { createPlan, type Plan } from "./plan";

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object by then.
 */
const server = vi.hoisted(() => ({ matchWeRead: vi.fn(), updateYearRecord: vi.fn(), yearRecords: vi.fn() }));
vi.mock("@/core/api", () => ({ api: { reading: server }, fresh: (read: () => unknown) => read() }));

const record = (id: number, title: string): ShownRecord => ({
  ...EMPTY_YEAR_RECORD,
  id,
  revision: 1,
  year: 2025,
  title,
});
const book = (id: number, title: string) => ({ id, title, author: "林晚舟", progress: 30 }) as ReadingBook;
/**
 * A timeout fires after the promise callbacks already queued, so the editor has dealt with an
 * answer once this resolves.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const toast = { error: vi.fn(), success: vi.fn(), info: vi.fn() };

let plan: Plan;
let editor: Editor;
beforeEach(() => {
  vi.resetAllMocks();
  vi.stubGlobal("localStorage", memoryStorage());
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", new EventTarget());
  vi.stubGlobal("navigator", { onLine: true });
  server.yearRecords.mockResolvedValue([record(1, "甲书"), record(2, "乙书")]);
  const host = { toast, onBooksChanged() {} };
  plan = createPlan(2025, host);
  // Without a connection autoMatchWeRead returns before it asks anything. The plan is never
  // started, so its books and records begin empty.
  plan.setState({
    connection: { connected: true, status: "connected", last_sync_at: null, last_error: null },
  });
  editor = createEditor(plan, host);
});

// Closing drops the kept edits and any open question while the stubbed globals still exist.
afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
});

// Each row gives what happens before the match arrives, then the title and book_id expected
// afterwards. Only in the last row may the match fill the form.
test.each([
  [
    "another record is open",
    () => editor.openRecordEditor(record(2, "乙书"), { autoMatch: false }),
    "乙书",
    null,
  ],
  ["a new record is begun", () => editor.startNewRecord(), "", null],
  ["the user has chosen a book", () => editor.linkBook(book(8, "丙书"), ""), "丙书", 8],
  ["the user has typed", () => editor.edit({ title: "甲书，上册" }), "甲书，上册", null],
  ["nothing else has happened", () => {}, "甲书 第二版", 7],
])("a match that comes when %s", async (_, meanwhile, title, book_id) => {
  const match = createCall();
  server.matchWeRead.mockReturnValue(match.promise);
  editor.openRecordEditor(record(1, "甲书"));
  // Proves that the question is really open; otherwise the rows that expect no match would pass
  // for nothing.
  expect(editor.getState().isWeReadBusy).toBe(true);
  meanwhile();
  match.answer({ match: book(7, "甲书 第二版"), source: "shelf", candidates: [] });
  await settled();
  expect(editor.getState()).toMatchObject({ form: { title, book_id }, isWeReadBusy: false });
});

test("a failed save keeps the form, and a late one closes no other record", async () => {
  const [failing, late] = [createCall(), createCall()];
  server.updateYearRecord.mockReturnValueOnce(failing.promise).mockReturnValueOnce(late.promise);
  editor.openRecordEditor(record(1, "甲书"), { autoMatch: false });
  editor.edit({ rating: 4 });
  void editor.saveRecordForm();
  // Returns at once because the first save is still running. The count of two calls below is
  // therefore the failed save and the late one.
  void editor.saveRecordForm();
  failing.fail();
  await settled();
  expect(editor.getState()).toMatchObject({ target: 1, form: { rating: 4 }, isSaving: false });

  void editor.saveRecordForm();
  editor.openRecordEditor(record(2, "乙书"), { autoMatch: false });
  late.answer({ ...record(1, "甲书"), rating: 4 });
  await settled();
  expect(server.updateYearRecord).toHaveBeenCalledTimes(2);
  expect(editor.getState().target).toBe(2);
  // The late answer still reaches the plan, although the editor has moved on to record 2.
  expect(plan.getState().records).toMatchObject([{ id: 1, rating: 4 }]);
});
