/*
 * Tests the range cache with the API replaced by two mocks and a clock that is moved by hand. The
 * cache belongs to its module and outlasts a test, so each one starts by forgetting the ranges of
 * user 7 and giving both lists a plain answer. Single answers are then replaced to see what is
 * shared, kept or dropped.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createCall } from "../testing";
import {
  CALENDAR_RANGE_FRESH_MS,
  fetchCalendarRange,
  invalidateCalendarCache,
  peekCalendarRange,
  prefetchCalendarRange,
} from "./range-cache";
import { getViewRange } from "./views";

/**
 * `vi.mock` is moved above the imports, so the mocks it uses must be hoisted too.
 */
const list = vi.hoisted(() => ({ events: vi.fn(), todos: vi.fn() }));
vi.mock("../api", () => ({ api: { calendarEvents: { list: list.events }, todos: { list: list.todos } } }));

const range = getViewRange(new Date(2025, 3, 12), "month");
const titles = () => peekCalendarRange(7, range)?.events.map(({ title }) => title);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2025, 3, 12) });
  invalidateCalendarCache(7);
  list.events.mockReset().mockResolvedValue([{ title: "周会" }]);
  list.todos.mockReset().mockResolvedValue([]);
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => void vi.useRealTimers();
});

test("a range is asked for once while it is fresh, by day for tasks and by moment for events", async () => {
  // 30 April lies in the same month as `range`, so the key is the same. Both fetches below join
  // this request, even the forced one.
  prefetchCalendarRange(7, new Date(2025, 3, 30), "month");
  await Promise.all([fetchCalendarRange(7, range), fetchCalendarRange(7, range, true)]);
  await fetchCalendarRange(7, range);
  expect(list.events.mock.calls).toEqual([
    [{ start: range.start.toISOString(), end: range.end.toISOString() }],
  ]);
  expect(list.todos.mock.calls).toEqual([
    [{ start_date: "2025-04-01", end_date: "2025-04-30", compact: true }],
  ]);
  expect(titles()).toEqual(["周会"]);
  expect(peekCalendarRange(8, range)).toBeUndefined();

  await fetchCalendarRange(7, range, true);
  // Data of exactly this age is no longer fresh, so a third request follows the forced second one.
  vi.advanceTimersByTime(CALENDAR_RANGE_FRESH_MS);
  await fetchCalendarRange(7, range);
  expect(list.events).toHaveBeenCalledTimes(3);
});

test("what was fetched before a change is handed over but not kept", async () => {
  const { promise, answer } = createCall<object[]>();
  list.events.mockReturnValueOnce(promise);
  const early = fetchCalendarRange(7, range);
  // Drops the entry together with its open request, so `late` asks anew. `early` still gets its
  // own answer, but its generation has passed and it must not overwrite the newer data.
  invalidateCalendarCache(7);
  const late = fetchCalendarRange(7, range);
  await late;
  answer([{ title: "旧" }]);
  expect((await early).events).toEqual([{ title: "旧" }]);
  expect(titles()).toEqual(["周会"]);
});

test("without events a fetch fails and keeps what was there; without tasks it goes on", async () => {
  list.events.mockRejectedValueOnce(new Error("offline"));
  await expect(fetchCalendarRange(7, range)).rejects.toThrow("offline");
  expect(titles()).toBeUndefined();

  list.todos.mockRejectedValueOnce(new Error("offline"));
  expect((await fetchCalendarRange(7, range)).todos).toBeUndefined();
  list.events.mockRejectedValueOnce(new Error("offline"));
  // The failed fetch puts back the data it started from, so the title stays.
  await expect(fetchCalendarRange(7, range, true)).rejects.toThrow();
  expect(titles()).toEqual(["周会"]);
});
