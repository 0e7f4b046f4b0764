import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { clearRequestCache } from "@/core/api";
import { createNetwork } from "./testing";

let net: ReturnType<typeof createNetwork>;
beforeEach(() => {
  net = createNetwork();
});
afterEach(() => net.close());

it("changes nothing on the page when the server has nothing new", async () => {
  const { id } = await net.add({ tags: "家" });
  await net.add({ parent_id: id });
  const page = await net.openPage();
  await page.updateTodo(id, { title: "新" });
  const before = page.getState();
  clearRequestCache();
  await page.refreshTodoData();
  expect(page.getState().loadState).toBe("ready");
  const changed = Object.entries(page.getState()).filter(
    ([key, value]) => value !== before[key as keyof typeof before],
  );
  expect(changed).toEqual([]);

  await net.change(id, { title: "更新" });
  clearRequestCache();
  await page.refreshTodoData();
  const [parent, child] = page.getState().todos;
  expect(parent?.title).toBe("更新");
  expect(child).toBe(before.todos[1]);
});

it("applies only the answer of the latest load", async () => {
  const { id } = await net.add({ title: "早" });
  const page = await net.openPage();
  clearRequestCache();
  const release = net.hold(/GET \/todos$/);
  const slow = page.refreshTodoData();
  await net.change(id, { title: "晚" });
  clearRequestCache();
  await page.refreshTodoData();
  release();
  await slow;
  expect(page.getState().todos).toMatchObject([{ title: "晚" }]);
});

it("does not undo a change with an answer that was read before it", async () => {
  const { id } = await net.add({});
  const page = await net.openPage();
  clearRequestCache();
  const release = net.hold(/GET \/todos$/);
  const load = page.refreshTodoData();
  const saved = page.toggleTodoCompleted(id);
  release();
  await Promise.all([load, saved]);
  expect(page.getState().todos).toMatchObject([{ completed: true }]);
  await net.quiet();
  expect(page.getState()).toMatchObject({ loadState: "ready", todos: [{ completed: true, revision: 2 }] });
});

it("keeps what it has when a load fails, and says which part failed", async () => {
  await net.add({});
  const page = await net.openPage();
  clearRequestCache();
  net.refuse(/calendar-events/, 500);
  net.refuse(/todo-lists/, 500);
  await page.refreshTodoData();
  await net.quiet();
  expect(page.getState()).toMatchObject({
    loadState: "offline",
    eventsError: "日程加载失败",
    eventsLoading: false,
  });
  expect(page.getState().todos).toHaveLength(1);
});

it("keeps the known tags when they alone do not load, and does not take unknown ones for none", async () => {
  await net.me("POST /todo-tags", { name: "家" });
  net.refuse(/todos\/tags/, 500);
  const page = await net.openPage();
  expect(page.getState()).toMatchObject({ loadState: "ready", todoTags: undefined });
  clearRequestCache();
  await page.refreshTodoData();
  clearRequestCache();
  net.refuse(/todos\/tags/, 500);
  await page.refreshTodoData();
  expect(page.getState()).toMatchObject({ loadState: "ready", todoTags: [{ name: "家" }] });
});

describe("what the address asks for", () => {
  it.each([
    ["view=inbox", { smartView: "inbox" }],
    ["view=nonsense", { smartView: "today" }],
    ["tag=工作&list=5", { smartView: "all", selectedTag: "工作", selectedListId: null }],
    ["list=5&view=today", { smartView: "all", selectedListId: 5 }],
    ["list=0", { smartView: "week", selectedListId: null }],
    ["calendar=feishu&tag=工作", { activeCalendarSource: "feishu", selectedTag: "" }],
    ["", { smartView: "week" }],
  ])("%j", async (address, expected) => {
    const page = await net.openPage({ address, preferences: { todoDefaultView: "week" } });
    page.followAddress(new URLSearchParams(address));
    expect(page.getState()).toMatchObject(expected);
  });

  it("opens a linked task, wherever it is", async () => {
    const { id } = await net.add({ title: "相关", completed: true });
    const page = await net.openPage({ address: `todo=${id}` });
    page.followAddress(new URLSearchParams(`todo=${id}`));
    await net.quiet();
    expect(page.getState()).toMatchObject({ smartView: "all", selectedTodoId: id });

    const late = await net.add({ title: "刚在手机上加的" });
    page.followAddress(new URLSearchParams(`todo=${late.id}`));
    await net.quiet();
    await page.refreshTodoData();
    expect(page.getState().todosById.has(late.id)).toBe(true);

    page.followAddress(new URLSearchParams("todo=99999"));
    await net.quiet();
    expect(page.messages).toEqual(["错误 任务不存在或已被删除"]);
  });
});

it("follows a change of the view with all that depends on it", async () => {
  const [inbox] = (await net.me("GET /todo-lists")).body;
  const page = await net.openPage();
  page.selectList(inbox.id);
  expect(page.getState()).toMatchObject({ smartView: "inbox", selectedListId: null });
  page.selectSmartView("assigned");
  expect(page.getState().smartView).toBe("all");
  page.setState({ todoLimit: 360, sortBy: "due", secondarySortBy: "title" });
  expect(page.getState()).toMatchObject({ todoLimit: 120, secondarySortBy: "title" });
  page.setState({ sortBy: "title", collapsedGroups: new Set(["all"]) });
  expect(page.getState()).toMatchObject({ secondarySortBy: "none" });
  page.setState({ groupBy: "tag" });
  expect(page.getState().collapsedGroups.size).toBe(0);
});

it("takes late preferences without losing the user's choice, and writes none before", async () => {
  const page = await net.openPage();
  page.setState({ groupBy: "tag" });
  expect(page.preferences).toEqual({ todoGroupBy: "tag", todoGroupingVersion: "1" });
  Object.assign(page.preferences, { todoSortBy: "title", todoFolderDefaultStates: '{"7":"closed"}' });
  page.takePreferences();
  expect(page.getState()).toMatchObject({ groupBy: "tag", sortBy: "title" });
  expect(page.preferences).toMatchObject({
    todoSortBy: "title",
    todoListViewMode: "list",
    todoGroupBy: "tag",
  });
});
