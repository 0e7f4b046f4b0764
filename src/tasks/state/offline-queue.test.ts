import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { clearRequestCache } from "@/core/api";
import { createSentTodos } from "./stored-queue";
import { createNetwork } from "./testing";

let net: ReturnType<typeof createNetwork>;
beforeEach(() => {
  net = createNetwork();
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
  await page.addTodo({ title: "交房租" });
  expect(page.find("交房租").pending_sync).toBe(true);
  await net.quiet();
  await page.refreshTodoData();
  const release = net.hold(/^GET \/todos$/);
  const flushed = page.flushOfflineQueue();
  await net.quiet();
  expect(page.getState().todos).toHaveLength(1);
  release();
  await flushed;
  expect(await net.todos("title")).toEqual([{ title: "交房租" }]);
  expect(page.getState().offlineOps).toEqual([]);
});

it("lets a task that was nested and then moved to another list leave its new parent", async () => {
  const list = (await net.me("POST /todo-lists", { name: "工作" })).body;
  const [parent, todo] = [await net.add({ title: "搬家" }), await net.add({ title: "请假" })];
  const page = await tab();
  net.goOffline();
  await page.setTodoDueDate(todo, "2026-01-10", "那天");
  await page.nestTodo(todo.id, parent.id);
  await page.moveTodoToList(page.find("请假"), list.id);
  await net.goOnline();
  expect(page.getState().offlineOps).toEqual([]);
  expect(page.find("请假")).toMatchObject({ due_date: "2026-01-10", parent_id: null, list_id: list.id });
});

describe("after an answer was lost", () => {
  /** The request gets through, and then the network is gone. */
  async function inTunnel(request: RegExp, act: () => Promise<unknown>) {
    net.loseAnswer(request);
    const acted = act();
    for (const sent = net.writes.length; net.writes.length === sent; ) await Promise.resolve();
    net.goOffline();
    await acted;
  }

  it.each([
    ["edited", [{ title: "改过的", pinned: true }]],
    ["deleted", []],
  ])("a new task that is %s ends right", async (what, expected) => {
    const page = await tab();
    await inTunnel(/^POST/, () => page.addTodo({ title: "新的" }));
    const todo = page.find("新的");
    await page.updateTodo(todo.id, { title: "改过的" });
    await (what === "deleted" ? page.deleteTodo(todo.id) : page.toggleTodoPinned(todo));
    await net.goOnline();
    expect(await net.todos("title", "pinned")).toEqual(expected);
    expect(page.getState()).toMatchObject({ todos: expected, offlineOps: [] });
  });

  it("a tick that was taken back meanwhile stays taken back", async () => {
    const { id } = await net.add({});
    const page = await tab();
    await inTunnel(/^PUT/, () => Promise.all([page.toggleTodoCompleted(id), page.toggleTodoCompleted(id)]));
    expect(page.getState().todos).toMatchObject([{ completed: false, pending_sync: true }]);
    await net.goOnline();
    expect(await net.todos("completed")).toEqual([{ completed: false }]);
    expect(page.getState()).toMatchObject({ todos: [{ completed: false }], offlineOps: [] });
    expect(page.messages).toEqual(["完成状态已离线保存", "离线任务已同步"]);
  });

  it.each(["三", "一"])("typing on to「%s」is no conflict with oneself", async (title) => {
    const { id } = await net.add({ title: "一" });
    const page = await tab();
    await inTunnel(/^PUT/, () => page.updateTodo(id, { title: "二" }));
    await page.updateTodo(id, { title });
    await net.goOnline();
    expect(await net.todos("title")).toEqual([{ title }]);
    expect(page.getState().offlineOps).toEqual([]);
  });
});

describe("while a change is on its way", () => {
  it("a reload keeps it and all that wait behind it", async () => {
    const [edited, gone] = [await net.add({ title: "一" }), await net.add({ title: "要删除" })];
    const first = await tab();
    for (const request of [/^PUT/, /^POST/, /^DELETE/]) net.hold(request);
    for (const title of ["二", "三"]) first.updateTodo(edited.id, { title });
    for (const title of ["甲", "乙"]) first.addTodo({ title });
    first.deleteTodo(gone.id);
    await net.quiet();
    first.stop();
    net.window.dispatchEvent(new Event("pagehide"));

    const second = await tab();
    expect(await net.todos("title")).toEqual([..."乙甲三"].map((title) => ({ title })));
    expect(second.getState().offlineOps).toEqual([]);
  });

  it("a reload meets no conflict with texts that arrive after it", async () => {
    const { id } = await net.add({ title: "一" });
    const first = await tab();
    const arrivals = ["二", "三"].map((title) => net.delay(new RegExp(`PUT.*"${title}"`)));
    first.updateTodo(id, { title: "二" });
    await net.quiet();
    first.stop();
    net.window.dispatchEvent(new Event("pagehide"));

    net.refuse(/^PUT/, 503);
    const second = await tab();
    await second.updateTodo(id, { title: "三" });
    await net.quiet();
    await second.updateTodo(id, { title: "四" });
    for (const arrive of arrivals) {
      arrive();
      await net.quiet();
    }
    expect(await net.todos("title")).toEqual([{ title: "四" }]);
    expect(second.getState().offlineOps).toEqual([]);
  });

  it("a page that was left and opened again hears how it ended", async () => {
    const first = await tab();
    const release = net.hold(/^POST/);
    const added = first.addTodo({ title: "甲" });
    first.addTodo({ title: "乙" });
    first.stop();
    const second = await tab();
    net.loseAnswer(/^POST/);
    release();
    await added;
    await net.quiet();
    expect(second.getState()).toMatchObject({ todos: [{ title: "乙" }, { title: "甲" }], offlineOps: [] });
  });

  it("a tick does not carry later typing past a change made elsewhere", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await tab();
    net.goOffline();
    await page.toggleTodoCompleted(id);
    await net.change(id, { title: "那里写的" });
    const release = net.hold(/^PUT/);
    await net.goOnline();
    await page.updateTodo(id, { title: "这里写的" });
    release();
    await net.quiet();
    expect(await net.todos("title", "completed")).toEqual([{ title: "那里写的", completed: true }]);
    expect(page.getState()).toMatchObject({ pendingPanelOpen: true, todos: [{ title: "这里写的" }] });
  });

  it("keeps what is typed into the task meanwhile", async () => {
    const { id } = await net.add({ title: "一" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "二" });
    const release = net.hold(/^PUT/);
    await net.goOnline();
    await page.updateTodo(id, { title: "三" });
    await page.updateTodo(id, { description: "细节" });
    release();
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
    await page.addTodo({ title: "新的" });
    const { id } = page.find("新的");
    page.openTodo(id);
    const release = net.hold(/^POST/);
    await net.goOnline();
    if (what === "deleted") await page.deleteTodo(id);
    else await page.updateTodo(id, { title: "新的（改）" });
    release();
    await net.quiet();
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

  it("is shown again before this device's text takes the place of a still newer one", async () => {
    const { page, op } = await conflict();
    const id = page.find("这里写的").id;
    await net.change(id, { title: "那里又改了", description: "别处写的" });
    await page.applyLocalChange(op);
    expect(await net.todos("title")).toEqual([{ title: "那里又改了" }]);
    expect(page.getState().conflictingTodos.get(op.key)?.title).toBe("那里又改了");
    // Another field is no reason to ask.
    await net.change(id, { pinned: true });
    await page.applyLocalChange(op);
    expect(await net.todos("title", "description", "pinned")).toEqual([
      { title: "这里写的", description: "别处写的", pinned: true },
    ]);
  });

  it("is shown before a deleted one comes back under this device's title, if it was renamed first", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "这里写的" });
    await net.change(id, { title: "那里写的" });
    await net.me(`DELETE /todos/${id}`);
    await net.goOnline();
    const [op] = page.getState().offlineOps;
    if (op) await page.applyLocalChange(op);
    expect(await net.todos("title")).toEqual([{ title: "那里写的" }]);
    expect([...page.getState().conflictingTodos.values()]).toMatchObject([{ title: "那里写的" }]);
  });

  it.each([
    ["got a description", (id: number) => net.change(id, { description: "那里写的" }), "那里写的"],
    ["was deleted", (id: number) => net.me(`DELETE /todos/${id}`), null],
  ])("loses no text to the title from here when it %s", async (_what, elsewhere, description) => {
    const { id } = await net.add({ title: "原来" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { title: "这里写的", description: null }, { silent: true });
    await elsewhere(id);
    await net.goOnline();
    for (const op of page.getState().offlineOps) await page.applyLocalChange(op);
    expect(await net.todos("title", "description")).toEqual([{ title: "这里写的", description }]);
  });

  it.each([
    ["may only be read", "viewer"],
    ["is shared no more", null],
  ])("and %s leaves the text from here as a task of the user's own", async (_what, role) => {
    const owner = net.clock.enter("linmo");
    const { id: list_id } = (await owner("POST /todo-lists", { name: "装修" })).body;
    const { id } = (await owner("POST /todos", { title: "刷墙", list_id })).body;
    const members = `/todo-lists/${list_id}/members`;
    await owner(`POST ${members}`, { account: "alice" });
    const page = await tab();
    net.goOffline();
    await page.updateTodo(id, { description: "要两桶白漆" }, { silent: true });
    if (role) await owner(`POST ${members}`, { account: "alice", role });
    else await owner(`DELETE ${members}/${net.me.userId}`);
    await net.goOnline();
    expect(page.getState().pendingPanelOpen).toBe(true);

    for (const op of page.getState().offlineOps) await page.applyLocalChange(op);
    expect(page.getState().offlineOps).toEqual([]);
    expect(page.messages.at(-1)).toContain("已存为新任务");
    expect((await owner(`GET /todos/${id}`)).body.description).toBeNull();
    expect(page.getState().todos).toContainEqual(
      expect.objectContaining({ title: "刷墙", description: "要两桶白漆", access_role: "owner" }),
    );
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
  await net.goOnline();
  expect(net.writes).toHaveLength(6);
  net.goOffline();
  release();
  await net.quiet();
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
  net.tellTabs();
  expect(other.getState().todos).toMatchObject([{ title: "只要一个", pending_sync: true }]);
  await net.goOnline();
  net.tellTabs();
  await net.quiet();
  expect(net.writes).toHaveLength(1);
  expect(await net.todos("title")).toEqual([{ title: "只要一个" }]);
  for (const page of [one, other]) expect(page.getState().todos.map(({ id }) => id > 0)).toEqual([true]);
});

it("loses nothing to a tab that rewrites the queue before it has seen a change", async () => {
  const { id } = await net.add({ title: "一" });
  const page = await tab();
  net.goOffline();
  await page.updateTodo(id, { title: "二" });
  const key = `kelvadore:todo-offline:${net.me.userId}`;
  const seenByOther = net.storage.getItem(key) ?? "";
  await page.updateTodo(id, { title: "三" });
  await page.addTodo({ title: "新的" });
  page.stop();
  net.storage.setItem(key, seenByOther);
  await tab();
  await net.goOnline();
  expect(await net.todos("title")).toEqual([{ title: "新的" }, { title: "三" }]);
});

it("goes on from what another tab has sent, though it cannot load", async () => {
  const { id } = await net.add({ title: "一" });
  const [sender, editor] = [await tab(), await tab()];
  net.goOffline();
  await sender.updateTodo(id, { title: "二" });
  net.tellTabs();
  await net.goOnline();
  net.goOffline();
  net.tellTabs();
  await editor.updateTodo(id, { title: `${editor.getState().todos[0]?.title}三` });
  await net.goOnline();
  expect(await net.todos("title")).toEqual([{ title: "二三" }]);
});

describe("a list without the latest change", () => {
  beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
  afterEach(() => void vi.useRealTimers());
  const passMinutes = (minutes: number) => void vi.setSystemTime(Date.now() + minutes * 60_000);

  it.each([
    ["may be an earlier one at first", 9, "新"],
    ["is of a backup later on", 11, "旧"],
    ["is of a backup, too, when the clock was set back", -60, "旧"],
  ])("%s", async (_what, minutes, title) => {
    const { id } = await net.add({ title: "旧" });
    const putBack = net.backUp();
    const first = await tab();
    await first.updateTodo(id, { title: "新" });
    first.stop();
    putBack();
    passMinutes(minutes);
    clearRequestCache();
    expect((await tab()).getState()).toMatchObject({ loadState: "ready", todos: [{ id, title }] });
  });

  it("does not undo what another tab did while it was on its way, however long", async () => {
    const { id } = await net.add({ title: "旧" });
    const sleeper = await tab();
    clearRequestCache();
    const release = net.hold(/GET \/todos$/);
    const load = sleeper.refreshTodoData();
    await net.quiet();
    // The other tab has a request cache of its own.
    createSentTodos(net.me.userId).keep(await net.change(id, { title: "新" }));
    passMinutes(60);
    release();
    await load;
    expect(sleeper.getState()).toMatchObject({ loadState: "ready", todos: [{ title: "新" }] });
    await sleeper.refreshTodoData();
    expect(sleeper.getState()).toMatchObject({ loadState: "ready", todos: [{ title: "新" }] });
  });
});

it("follows a new task that is open here when another tab has sent it", async () => {
  const sender = await tab();
  net.goOffline();
  const editor = await tab();
  await editor.addTodo({ title: "新的" });
  const { id } = editor.find("新的");
  editor.openTodo(id);
  net.tellTabs();
  await net.goOnline();
  net.tellTabs();
  await editor.updateTodo(id, { description: "接着写" }, { silent: true });
  expect(await net.todos("title", "description")).toEqual([{ title: "新的", description: "接着写" }]);
  expect(editor.getState().selectedTodoId).toBe(sender.find("新的").id);
});

it("never sends one user's changes in the name of the next", async () => {
  const page = await tab();
  net.goOffline();
  await page.addTodo({ title: "我的" });
  const next = net.clock.enter("bob");
  net.storage.setItem("token", next.token);
  await net.goOnline();
  await page.addTodo({ title: "也是我的" });
  expect(net.writes).toEqual([]);
  expect((await next("GET /todos")).body).toEqual([]);
  net.storage.setItem("token", net.me.token);
  await page.flushOfflineQueue();
  expect(await net.todos("title")).toEqual([{ title: "也是我的" }, { title: "我的" }]);
});
