import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { openNetwork } from "./testing";

let net: ReturnType<typeof openNetwork>;
beforeEach(() => {
  net = openNetwork();
});
afterEach(() => net.close());

const tab = () => net.openPage();

it("sends a day's offline work once, also from a page that was opened again", async () => {
  const old = await net.add({ title: "旧标题" });
  const done = await net.add({ title: "要打勾" });
  const gone = await net.add({ title: "要删除" });
  const first = await tab();
  net.goOffline();
  for (const title of ["甲", "乙", "丙", "丁", "戊"]) await first.addTodo({ title });
  first.selectSmartView("all");
  expect(
    first
      .getState()
      .active.map(({ title }) => title)
      .slice(0, 6),
  ).toEqual([..."戊丁丙乙甲", "要删除"]);
  await first.updateTodo(old.id, { title: "中间标题" });
  await first.updateTodo(old.id, { title: "新标题", tags: "工作" });
  await first.toggleTodoCompleted(done.id);
  await first.updateTodo(gone.id, { title: "白改了" });
  await first.deleteTodo(gone.id);
  await first.updateTodo(first.find("甲").id, { title: "甲（改）" });
  await first.toggleTodoCompleted(first.find("乙").id);
  await first.deleteTodo(first.find("丙").id);
  expect(first.getState().offlineOps).toHaveLength(7);
  first.stop();
  expect(net.writes).toEqual([]);

  const second = await tab();
  expect(second.getState().loadState).toBe("offline");
  expect(second.getState().todos.map(({ title }) => title)).toEqual(["戊", "丁", "乙", "甲（改）"]);
  await net.goOnline();
  const onServer = await net.todos("title", "completed", "tags");
  expect(onServer).toHaveLength(6);
  expect(onServer).toEqual(
    expect.arrayContaining([
      { title: "丁", completed: false, tags: null },
      { title: "乙", completed: true, tags: null },
      { title: "戊", completed: false, tags: null },
      { title: "新标题", completed: false, tags: "工作" },
      { title: "甲（改）", completed: false, tags: null },
      { title: "要打勾", completed: true, tags: null },
    ]),
  );
  expect(second.getState()).toMatchObject({ offlineOps: [], loadState: "ready" });
  expect(second.getState().todos.some((todo) => todo.pending_sync || todo.id < 0)).toBe(false);
  expect(second.messages).toEqual(["离线任务已同步"]);
});

it("makes a task once though the answers to its creation were lost", async () => {
  const page = await tab();
  net.loseAnswer(/^POST \/todos /);
  net.loseAnswer(/^POST \/todos /);
  const waiting = await page.addTodo({ title: "交房租" });
  expect(waiting).toMatchObject({ pending_sync: true, title: "交房租" });
  await net.quiet();
  await page.refreshTodoData();
  const release = net.hold(/^GET \/todos$/);
  const flushed = page.flushOfflineQueue();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(page.getState().todos).toHaveLength(1);
  release();
  await flushed;
  expect(await net.todos("title")).toEqual([{ title: "交房租" }]);
  expect(page.getState().offlineOps).toEqual([]);
});

describe("while a change is on its way", () => {
  it("keeps what is typed into the task meanwhile", async () => {
    const { id } = await net.add({ title: "一" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "二" });
    const release = net.hold(/^PUT/);
    const flushed = net.goOnline();
    await Promise.resolve();
    await page.updateTodo(id, { title: "三" });
    await page.updateTodo(id, { description: "细节" });
    release();
    await flushed;
    await net.quiet();
    expect(await net.todos("title", "description")).toEqual([{ title: "三", description: "细节" }]);
    expect(page.getState().offlineOps).toEqual([]);
    expect(page.messages).not.toContain("错误 离线修改与云端版本冲突，请点击云朵查看");
  });

  it.each([
    ["edited", [{ title: "新的（改）", completed: true }]],
    ["deleted", []],
  ])("a new task that is %s ends right", async (what, expected) => {
    const page = await tab();
    net.goOffline();
    const { id } = await page.addTodo({ title: "新的" });
    page.openTodo(id);
    const release = net.hold(/^POST/);
    const flushed = net.goOnline();
    await Promise.resolve();
    if (what === "deleted") await page.deleteTodo(id);
    else await page.updateTodo(id, { title: "新的（改）" });
    release();
    await flushed;
    // The row on the screen may still hold the earlier id.
    if (what === "edited") await page.toggleTodoCompleted(id);
    await net.quiet();
    await page.flushOfflineQueue();
    await net.quiet();
    expect(await net.todos("title", "completed")).toEqual(expected);
    expect(page.getState().todos.map(({ title }) => title)).toEqual(expected.map(({ title }) => title));
    if (what === "edited") expect(page.getState().selectedTodoId).toBe(page.find("新的（改）").id);
  });
});

describe("a task that was changed elsewhere too", () => {
  async function conflict() {
    const { id } = await net.add({ title: "原来" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "这里写的" });
    await net.change(id, { title: "那里写的" });
    await net.goOnline();
    const [op] = page.getState().offlineOps;
    if (!op) throw new Error("nothing waits");
    return { page, op };
  }

  it("waits for the user with both texts, and is not sent again by itself", async () => {
    const { page, op } = await conflict();
    expect(page.messages).toContain("错误 离线修改与云端版本冲突，请点击云朵查看");
    expect(page.getState().pendingPanelOpen).toBe(true);
    expect(page.getState().conflictingTodos.get(op.key)?.title).toBe("那里写的");
    expect(page.find("这里写的").pending_sync).toBe(true);
    const sent = net.writes.length;
    await page.flushOfflineQueue();
    expect(net.writes).toHaveLength(sent);
  });

  it.each([
    ["applyLocalChange", "这里写的"],
    ["keepServerVersion", "那里写的"],
  ] as const)("%s leaves「%s」", async (choice, title) => {
    const { page, op } = await conflict();
    await page[choice](op);
    await net.quiet();
    expect(await net.todos("title")).toEqual([{ title }]);
    expect(page.getState().todos).toMatchObject([{ title }]);
    expect(page.getState()).toMatchObject({ offlineOps: [], pendingPanelOpen: false });
  });

  it("is no conflict when both made the same change", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "一样" });
    await net.change(id, { title: "一样" });
    await net.goOnline();
    expect(page.getState().offlineOps).toEqual([]);
  });
});

it.each([
  [400, "blocked until the user or a new change sends it"],
  [429, "tried again"],
  [500, "tried again"],
])("after status %d a change is %s", async (status) => {
  const { id } = await net.add({});
  const page = await tab();
  net.goOffline();
  await page.updateTodo(id, { title: "改" });
  net.refuse(/^PUT/, status);
  await net.goOnline();
  expect([...page.getState().offlineErrors.values()]).toEqual(["服务器不同意"]);
  await page.flushOfflineQueue();
  expect(page.getState().offlineOps).toHaveLength(status === 400 ? 1 : 0);
  await page.updateTodo(id, { tags: "家" });
  await net.quiet();
  expect(await net.todos("title", "tags")).toEqual([{ title: "改", tags: "家" }]);
});

it("sends six at a time and stops when the network goes", async () => {
  const page = await tab();
  net.goOffline();
  for (let count = 0; count < 13; count++) await page.addTodo({ title: `任务${count}` });
  const release = net.hold(/任务5"/);
  const flushed = net.goOnline();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(net.writes).toHaveLength(6);
  net.goOffline();
  release();
  await flushed;
  expect(net.writes).toHaveLength(6);
  expect(page.getState().offlineOps).toHaveLength(7);
  await net.goOnline();
  expect(await net.todos("title")).toHaveLength(13);
  expect(net.writes).toHaveLength(13);
});

it("lets one tab send at a time, and the other learn of it", async () => {
  const one = await tab();
  const other = await tab();
  net.goOffline();
  await one.addTodo({ title: "只要一个" });
  const follow = () => {
    const event = Object.assign(new Event("storage"), { key: `kelvadore:todo-offline:${net.me.userId}` });
    net.window.dispatchEvent(event);
  };
  follow();
  expect(other.getState().todos).toMatchObject([{ title: "只要一个", pending_sync: true }]);
  await net.goOnline();
  follow();
  await net.quiet();
  expect(net.writes).toHaveLength(1);
  expect(await net.todos("title")).toEqual([{ title: "只要一个" }]);
  for (const page of [one, other]) expect(page.getState().todos.map(({ id }) => id > 0)).toEqual([true]);
});

it("never sends one user's changes in the name of the next", async () => {
  const page = await tab();
  net.goOffline();
  await page.addTodo({ title: "我的" });
  const next = net.clock.enter("bob");
  net.storage.setItem("token", next.token);
  await net.goOnline();
  expect(net.writes).toEqual([]);
  expect((await next("GET /todos")).body).toEqual([]);
  net.storage.setItem("token", net.me.token);
  await page.flushOfflineQueue();
  expect(await net.todos("title")).toEqual([{ title: "我的" }]);
});
