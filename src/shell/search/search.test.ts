import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createCall } from "@/core/testing";
import { createGlobalSearch, shownResults } from "./search-state";

const families = vi.hoisted(() => ({
  todos: { search: vi.fn() },
  notes: { listPage: vi.fn() },
  cloudNotes: { noteOptions: vi.fn() },
  calendarEvents: { list: vi.fn() },
  reading: { books: vi.fn(), searchItems: vi.fn() },
  mail: { getEmails: vi.fn() },
}));
vi.mock("@/core/api", () => ({ api: families }));

const sources = Object.values(families).flatMap((family) => Object.values(family));
const titles = (search: ReturnType<typeof createGlobalSearch>) =>
  shownResults(search.getState()).map(({ title }) => title);

beforeEach(() => {
  vi.useFakeTimers();
  for (const source of sources) source.mockReset().mockResolvedValue([]);
  families.notes.listPage.mockResolvedValue({ items: [] });
});
afterEach(() => {
  vi.useRealTimers();
});

it("asks once for a burst of typing, not while an input method composes, and never for blanks", async () => {
  const search = createGlobalSearch();
  for (const text of ["周", "周会", " 周会纪 "]) {
    search.type(text);
    await vi.advanceTimersByTimeAsync(100);
  }
  search.type("周会纪 yao", true);
  await vi.advanceTimersByTimeAsync(200);
  expect(families.notes.listPage.mock.calls).toEqual([[{ search: "周会纪" }, 0, 10]]);
  search.type("  ");
  await vi.advanceTimersByTimeAsync(1000);
  expect(families.notes.listPage).toHaveBeenCalledOnce();
  expect(search.getState()).toMatchObject({ query: "", results: [], loading: false });
});

it("lets the latest query win over a slower earlier one", async () => {
  const first = createCall<object[]>();
  const second = createCall<object[]>();
  families.todos.search.mockReturnValue(first.promise);
  const search = createGlobalSearch();
  search.type("a");
  await vi.advanceTimersByTimeAsync(400);
  families.todos.search.mockReturnValue(second.promise);
  search.type("ab");
  await vi.advanceTimersByTimeAsync(400);
  first.answer([{ id: 1, title: "a" }]);
  await vi.advanceTimersByTimeAsync(0);
  expect(search.getState()).toMatchObject({ loading: true, results: [] });
  second.answer([{ id: 2, title: "ab" }]);
  await vi.advanceTimersByTimeAsync(0);
  expect(titles(search)).toEqual(["ab"]);
});

it("has Enter wait for the hits of what was typed last", async () => {
  const opened: string[][] = [];
  const search = createGlobalSearch();
  const enter = () => search.whenFound(() => opened.push(titles(search)));
  const type = (text: string) => {
    families.todos.search.mockResolvedValue([{ id: 1, title: text }]);
    search.type(text);
  };
  type("会");
  await vi.advanceTimersByTimeAsync(200);
  type("会议");
  enter();
  type("会议纪要");
  await vi.advanceTimersByTimeAsync(100);
  enter();
  expect(opened).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  expect(opened).toEqual([["会议纪要"]]);
  enter();
  expect(opened).toHaveLength(2);
});

it("ranks the hits of all sources together", async () => {
  const many = Array.from({ length: 12 }, (_, id) => ({ id, title: `准备会议 ${id}` }));
  families.todos.search.mockResolvedValue([{ id: 90, title: "会议" }, ...many]);
  families.cloudNotes.noteOptions.mockResolvedValue([
    { id: 1, title: "会议纪要", content: "", notebook: "工作" },
    { id: 2, title: "", content: "会议", notebook: "工作" },
  ]);
  families.notes.listPage.mockResolvedValue({ items: [{ id: 1, content: "# -" }] });
  families.calendarEvents.list.mockResolvedValue([
    { id: 1, title: "Zoom 会议", start_time: "2026-03-02T02:00:00Z" },
    { id: 3, title: "别的", start_time: "2026-03-02T02:00:00Z" },
    { id: 2, title: "安排会议", start_time: "2026-03-02T02:00:00Z" },
  ]);
  const search = createGlobalSearch();
  search.type("会议");
  await vi.advanceTimersByTimeAsync(180);
  const found = titles(search);
  expect(found.slice(0, 3)).toEqual(["会议", "会议纪要", "安排会议"]);
  expect(found.slice(-3)).toEqual(["Zoom 会议", "无标题", "空笔记"]);
  expect(found).toHaveLength(12 + 2 + 1 + 2);
});

it("says so when no source answers", async () => {
  for (const source of sources) source.mockRejectedValue(new Error("offline"));
  const search = createGlobalSearch();
  search.type("x");
  await vi.advanceTimersByTimeAsync(180);
  expect(search.getState()).toMatchObject({ error: "所有搜索来源都暂时不可用", loading: false, results: [] });
});

it("cuts a long hit before an emoji, not inside it", async () => {
  families.notes.listPage.mockResolvedValue({ items: [{ id: 1, content: `${"记".repeat(79)}😀` }] });
  const content = `${"记".repeat(97)}👨‍👩‍👧`;
  families.reading.searchItems.mockResolvedValue([{ id: 2, content, tags: [] }]);
  const search = createGlobalSearch();
  search.type("记");
  await vi.advanceTimersByTimeAsync(400);
  expect(titles(search).sort()).toEqual(["记".repeat(79), "记".repeat(97)]);
});
