/*
 * Runs the task actions of a page against a simulated network and compares three things: what the
 * server ends up holding, what the page shows, and which messages the user reads. A test creates
 * tasks on the server, opens a page on them, then acts on that page, often while another device
 * changes the same task or an answer is held back, refused or lost. Actions may go on working
 * after their promise settles, so tests wait for the network to fall quiet before they look at the
 * outcome. Text that could not be stored is looked for in the page's list of offline changes.
 */
import type { Todo } from "common/tasks";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { clearRequestCache } from "@/core/api";
import { createNetwork } from "./testing";

/**
 * Shared by all tests through this one variable, and replaced before each of them, so tasks,
 * refusals and recorded writes do not carry over. Helpers below read it when they are called, not
 * when they are defined.
 */
let net: ReturnType<typeof createNetwork>;
beforeEach(() => {
  net = createNetwork();
});
afterEach(() => net.close());

/**
 * Derived from what the simulated network returns, so the helper signatures follow it without a
 * second declaration.
 */
type Page = Awaited<ReturnType<typeof net.openPage>>;

describe("ticking off", () => {
  it("sends one request, and can be undone", async () => {
    const { id } = await net.add({});
    const page = await net.openPage({ address: "view=all" });
    await page.toggleTodoCompleted(id);
    // Counts what the page sends. The task made through `net.add` is not among the writes, so 1
    // means the tick alone.
    expect(net.writes).toHaveLength(1);
    expect(page.messages).toEqual(["任务已完成"]);
    // On the view of all tasks, a freshly ticked task stays in the active group with its new mark
    // instead of moving to the completed one at once. The undo below can therefore find it in the
    // same place.
    expect(page.getState()).toMatchObject({ active: [{ id, completed: true }], completed: [] });
    page.undo();
    await net.quiet();
    expect(await net.todos("completed")).toEqual([{ completed: false }]);
    expect(page.getState().active).toMatchObject([{ id, completed: false }]);
  });

  // Columns: name, number of presses, number of refused requests, final state, messages. An odd
  // number of presses ends completed, an even one open: 3 presses go true, false, true. If both
  // requests are refused after 2 presses, the task is open as at the start and a single error is
  // told.
  it.each([
    ["a tick", 1, 0, true, ["任务已完成"]],
    ["a tick taken back", 2, 0, false, []],
    ["a tick taken back and given again", 3, 0, true, ["任务已完成"]],
    ["a tick that is refused, taken back", 2, 1, false, []],
    ["a tick taken back, both refused", 2, 2, false, ["错误 更新失败：服务器不同意"]],
  ])(
    "counts the last press while the first is on its way: %s",
    async (_, presses, refusals, completed, told) => {
      const { id } = await net.add({});
      const page = await net.openPage({ address: "view=all" });
      for (let count = 0; count < refusals; count++) net.refuse(/^PUT/, 403);
      // The presses are started in one synchronous run, with no await between them, so the later
      // ones happen before the first answer can come in.
      const ends = Array.from({ length: presses }, () => page.toggleTodoCompleted(id));
      // Begins with the state right after the last press and then collects each state the page
      // passes through. A set of exactly one value at the end proves that no late answer or
      // refusal made the checkbox flicker.
      const seen = new Set([page.find("写周报").completed]);
      page.subscribe(() => seen.add(page.find("写周报").completed));
      await Promise.all(ends);
      await net.quiet();
      expect(await net.todos("completed")).toEqual([{ completed }]);
      expect([...seen]).toEqual([completed]);
      expect(page.messages).toEqual(told);
    },
  );

  // The first tick leaves its success message behind, as the test above shows. An empty list after
  // the second one means that message was withdrawn, not merely that no new one was added.
  it("says no longer that a task is done once it is open again", async () => {
    const { id } = await net.add({});
    const page = await net.openPage();
    await page.toggleTodoCompleted(id);
    await page.toggleTodoCompleted(id);
    expect(page.messages).toEqual([]);
  });

  // Revisions count up from 1: the change elsewhere makes 2, the tick makes 3. The page was not
  // reloaded in between, so the new title can reach it only by way of the tick.
  it("wins over a change made elsewhere and brings that change along", async () => {
    const { id } = await net.add({});
    const page = await net.openPage();
    await net.change(id, { title: "在手机上改的" });
    await page.toggleTodoCompleted(id);
    expect(page.getState().todos).toMatchObject([{ title: "在手机上改的", completed: true, revision: 3 }]);
  });

  // Completing a task of a series creates the next one, with index 2. Taking the tick back reopens
  // index 1 but does not remove the successor, so two open tasks remain. `sort` compares the pairs
  // as strings, which is enough for "1,false" and "2,false".
  it("shows the next task of a series beside one whose tick was taken back on its way", async () => {
    const { id } = await net.add({ due_date: "2025-03-03", repeat_rule: "daily" });
    const page = await net.openPage();
    await Promise.all([page.toggleTodoCompleted(id), page.toggleTodoCompleted(id)]);
    await net.quiet();
    const shown = page.getState().todos.map(({ repeat_index, completed }) => [repeat_index, completed]);
    expect(shown.sort()).toEqual([
      [1, false],
      [2, false],
    ]);
    expect(page.messages).toEqual([]);
  });

  it.each([
    ["done", (page: Page) => page.toggleTodoCompleted(page.find("写周报").id)],
    ["given up", (page: Page) => page.toggleTodoAbandoned(page.find("写周报"))],
  ])("shows the next task of a series when one is %s, and offers no undo", async (_end, finish) => {
    // The due date and the rule make this a series, so finishing it brings a successor. For a task
    // given up, the action reloads the list itself when the task has a `repeat_rule`; without that
    // reload the new one would be missing here.
    await net.add({ due_date: "2025-03-03", repeat_rule: "daily" });
    const page = await net.openPage();
    await finish(page);
    await net.quiet();
    const open = page.getState().todos.filter(({ completed, abandoned }) => !completed && !abandoned);
    expect(open).toMatchObject([{ repeat_index: 2 }]);
    // Has to do nothing: the count of writes below stays at the one request that finished the
    // task.
    page.undo();
    await net.quiet();
    expect(net.writes).toHaveLength(1);
  });
});

// All three changes start from the same task as it was before any of them, and none waits for
// another. The date and the pin are saved unguarded, while the text is guarded, so it must not
// mistake the page's own earlier saves for a change made elsewhere.
it("saves typed text after a change of the date without a conflict", async () => {
  const todo = await net.add({});
  const page = await net.openPage();
  const dated = page.setTodoDueDate(todo, "2025-05-01", "今天");
  const typed = page.updateTodo(todo.id, { title: "边改边写" }, { silent: true });
  await Promise.all([dated, typed, page.toggleTodoPinned(todo)]);
  await page.updateTodo(todo.id, { description: "再写" }, { silent: true });
  expect(await net.todos("title", "description", "due_date", "pinned")).toEqual([
    { title: "边改边写", description: "再写", due_date: "2025-05-01", pinned: true },
  ]);
  // The two silent saves add nothing here. A conflict would have shown up even so, because giving
  // way is reported in silent mode too.
  expect(page.messages).toEqual(["已设为今天", "任务已置顶"]);
});

it("keeps showing a tick when the answer to an earlier save comes", async () => {
  const { id } = await net.add({});
  const page = await net.openPage();
  // Holds back just the request that mentions `completed`. The title's answer then arrives first,
  // with revision 2 and a task that is still open on the server, and the page has to lay the
  // waiting tick over it.
  const release = net.hold(/completed/);
  page.updateTodo(id, { title: "新" }, { silent: true });
  page.toggleTodoCompleted(id);
  await net.quiet();
  expect(page.getState().todos).toMatchObject([{ title: "新", revision: 2, completed: true }]);
  // Lets the held tick finish before the network is closed, so that no request outlives the test.
  release();
  await net.quiet();
});

describe("a save that meets a newer revision", () => {
  const both = { title: "这里写的", due_date: "2025-05-01" };

  // The fields do not overlap, so the answer contains everything that was asked for. The
  // comparison of answer and changes finds no difference, and the plain success message appears.
  it("goes beside a change of another field", async () => {
    const { id } = await net.add({});
    const page = await net.openPage();
    await net.change(id, { description: "手机上写的" });
    await page.updateTodo(id, both);
    expect(await net.todos("title", "description", "due_date")).toEqual([
      { ...both, description: "手机上写的" },
    ]);
    expect(page.messages).toEqual(["任务已更新"]);
  });

  // The answer carries 2025-06-01 where 2025-05-01 was wanted. That difference is what
  // `updateTodo` takes as having given way: it reloads and shows the error although the call is
  // silent. The title does not differ and stays saved.
  it("gives way where both set a date, and keeps the text", async () => {
    const { id } = await net.add({});
    const page = await net.openPage();
    await net.change(id, { due_date: "2025-06-01" });
    await page.updateTodo(id, both, { silent: true });
    expect(await net.todos("title", "due_date")).toEqual([{ title: "这里写的", due_date: "2025-06-01" }]);
    expect(page.getState().todos).toMatchObject([{ title: "这里写的", due_date: "2025-06-01" }]);
    expect(page.messages).toEqual(["错误 任务已在其他设备更新，已重新加载最新内容"]);
  });
});

describe("typed text", () => {
  const CONFLICT = "错误 离线修改与云端版本冲突，请点击云朵查看";
  const rename = (page: Page, from: Todo) => page.renameTodo(from, "这里写的");
  // Passes the title along unchanged, as a form that gives all its fields would. Compared with
  // `from` it drops out, so the description alone counts as typed.
  const describeIt = (page: Page, from: Todo) =>
    page.updateTodo(from.id, { title: from.title, description: "这里写的" }, { silent: true, from });
  const addSubtask = (page: Page, from: Todo) => page.addSubtask(from.id, "这里写的");
  const renamed = (id: number) => net.change(id, { title: "那里写的" });
  const deleted = (id: number) => net.me(`DELETE /todos/${id}`);
  // The order matters: the task has to be in the trash before the trash is emptied. Afterwards it
  // cannot be brought back, unlike one that was merely deleted.
  const erased = (id: number) => deleted(id).then(() => net.me("POST /todos/trash/empty"));
  // Writes each task on the server as one string, so that title, description and level are
  // compared together. A top task 原来 with the description 这里写的 gives "原来：这里写的"; a subtask is
  // preceded by "└ ".
  const texts = async () =>
    (await net.todos("title", "description", "parent_id")).map(
      ({ title, description, parent_id }) =>
        `${parent_id ? "└ " : ""}${title}${description ? `：${description}` : ""}`,
    );

  describe.each([
    ["unknown to the page", false],
    ["loaded during the typing", true],
  ])("meets a change from elsewhere, %s:", (_when, isLoaded) => {
    // The last column is what the server holds once the user has chosen the local version. A
    // deleted task or parent comes back for it. After the trash was emptied there is no parent to
    // return to, so the subtask is stored as a top task.
    it.each([
      ["a title, another title", rename, renamed, ["这里写的"]],
      ["a title, a deletion", rename, deleted, ["这里写的"]],
      ["a description, a deletion", describeIt, deleted, ["原来：这里写的"]],
      ["a subtask, its parent's deletion", addSubtask, deleted, ["原来", "└ 这里写的"]],
      ["a subtask, an emptied trash", addSubtask, erased, ["这里写的"]],
    ])("%s: is offered, also after a reload", async (_what, type, elsewhere, expected) => {
      const { id } = await net.add({ title: "原来" });
      const page = await net.openPage();
      // Taken before the change elsewhere, as the state in which the typing began. When the page
      // reloads during the typing, this is the record of what the user had in front of them.
      const from = page.find("原来");
      await elsewhere(id);
      const onServer = await texts();
      clearRequestCache();
      if (isLoaded) await page.refreshTodoData();
      await type(page, from);
      await net.quiet();
      expect(page.messages.at(-1)).toBe(CONFLICT);
      // Until the user decides, the server must stay as the other device left it. The typed text
      // waits on this side, and the page opened next finds it there and opens the panel by itself.
      expect(await texts()).toEqual(onServer);
      page.stop();

      const reloaded = await net.openPage();
      expect(reloaded.getState().pendingPanelOpen).toBe(true);
      for (const op of reloaded.getState().offlineOps) await reloaded.applyLocalChange(op);
      expect(await texts()).toEqual(expected);
      expect(reloaded.getState().offlineOps).toEqual([]);
    });
  });

  it.each([
    ["a title", rename, ["这里写的"]],
    ["a description", describeIt, ["原来：这里写的"]],
    ["a subtask", addSubtask, ["原来", "└ 这里写的"]],
  ])("outlasts a 503: %s", async (_what, type, expected) => {
    await net.add({ title: "原来" });
    const page = await net.openPage();
    // The pattern covers both PUT and POST, as the three rows use different requests. For typed
    // text a status above 500 means kept and sent again: 503 is, while 500 itself would be
    // rejected.
    net.refuse(/^P/, 503);
    await type(page, page.find("原来"));
    await net.quiet();
    expect(await texts()).toEqual(expected);
  });

  it.each([
    ["a tick", (page: Page, id: number) => page.toggleTodoCompleted(id)],
    ["a pin", (page: Page) => page.toggleTodoPinned(page.find("原来"))],
    ["a drag", (page: Page, id: number) => page.dropTodosOnSmartView(id, "today")],
    [
      "a batch",
      (page: Page, id: number) => {
        // The batch takes its tasks from the selection and not from an argument, so the selection
        // has to be set first.
        page.setState({ batchSelection: new Set([id]) });
        return page.batchSetDueDate("2025-05-01", "那天");
      },
    ],
  ])("is not carried past another device's title by %s that is on its way", async (_what, act) => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    await renamed(id);
    // The action is started first, so it is on its way when the title joins it. It may win over
    // the newer revision, but the title must not slip through with it: the server keeps the other
    // device's title and the typed one waits in the list.
    await Promise.all([act(page, id), rename(page, page.find("原来"))]);
    await net.quiet();
    expect(await texts()).toEqual(["那里写的"]);
    expect(page.getState().offlineOps).toMatchObject([{ data: { title: "这里写的" } }]);
  });

  it("keeps the later of two quick titles when the first has to be sent again", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    await net.change(id, { description: "那里写的" });
    const first = page.renameTodo(page.find("原来"), "一");
    // Finding "一" works because `renameTodo` shows the new title before its answer. The first save
    // starts from an outdated revision and has to be repeated; that repetition must not put "一"
    // over "一二".
    await Promise.all([first, page.renameTodo(page.find("一"), "一二")]);
    await net.quiet();
    expect(await texts()).toEqual(["一二：那里写的"]);
    expect(page.getState().offlineOps).toEqual([]);
  });

  it("of the panel and of the row makes no conflict with itself", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    const { draft } = page.draftOf(page.find("原来"));
    const release = net.hold(/^PUT/);
    draft.edit({ title: "一", description: "细节" });
    draft.flush();
    await net.quiet();
    draft.edit({ title: "一二" });
    const left = draft.leave();
    // The draft is saved silently, so the page still lists the task as 原来 while the row's field
    // already opened with "一二". The spread builds that state by hand. Of the three titles, two
    // requests are sent: the one held back and a last one with "一二三".
    const renamed = page.renameTodo({ ...page.find("原来"), title: "一二" }, "一二三");
    release();
    await Promise.all([left, renamed]);
    await net.quiet();
    expect(await texts()).toEqual(["一二三：细节"]);
    expect(page.getState().offlineOps).toEqual([]);
    expect(net.writes).toHaveLength(2);
    expect(id).toBeGreaterThan(0);
  });

  it.each(["hold", "delay"] as const)(
    "that is on its way (%s) when its page is left and opened again is stored in one piece",
    async (slowly) => {
      await net.add({ title: "清晨" });
      const first = await net.openPage();
      const { draft } = first.draftOf(first.find("清晨"));
      // Both ways of slowing the request return a function that ends it, so the same steps serve
      // for either.
      const release = net[slowly](/^PUT/);
      draft.edit({ title: "清晨有" });
      draft.flush();
      draft.edit({ title: "清晨有雾" });
      const left = draft.leave();
      first.stop();

      const second = await net.openPage();
      const [todo] = second.getState().todos;
      if (!todo) throw new Error("no task");
      const again = second.draftOf(todo).draft;
      // The second page is opened before the first one's save is released. Its form must start
      // from the text left behind, "清晨有雾", and not from the shorter "清晨有" that was sent first.
      expect(again.getState().form.title).toBe("清晨有雾");
      again.edit({ title: "清晨有雾，还有霜" });
      const saved = again.save();
      release();
      await Promise.all([left, saved]);
      await net.quiet();
      expect(await texts()).toEqual(["清晨有雾，还有霜"]);
      expect(second.getState()).toMatchObject({ todos: [{ title: "清晨有雾，还有霜" }], offlineOps: [] });
    },
  );

  it("that met another text holds up nothing but itself", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    const { draft } = page.draftOf(page.find("原来"));
    // Two fields are edited, but just the title is changed elsewhere. The conflict must stay
    // confined to it: the later description and the tick reach the server, while the newest title
    // replaces the older one in the waiting change.
    draft.edit({ title: "这里写的", description: "细节" });
    await renamed(id);
    await draft.leave();
    await net.quiet();
    expect(page.messages).toEqual([CONFLICT]);
    expect(page.getState().todos).toMatchObject([{ title: "这里写的", pending_sync: true }]);
    draft.edit({ title: "这里写的，接着写", description: "更多细节" });
    await Promise.all([draft.save(), page.toggleTodoCompleted(id)]);
    await net.quiet();
    expect(await net.todos("title", "description", "completed")).toEqual([
      { title: "那里写的", description: "更多细节", completed: true },
    ]);
    expect(page.getState().offlineOps).toMatchObject([{ data: { title: "这里写的，接着写" } }]);
    // One message is enough for one conflict.
    expect(page.messages.filter((message) => message === CONFLICT)).toHaveLength(1);

    const [op] = page.getState().offlineOps;
    // Choosing the server's version resets the title in the form that is still open. The
    // description was already saved and is left alone.
    if (op) await page.keepServerVersion(op);
    expect(draft.getState().form).toMatchObject({ title: "那里写的", description: "更多细节" });
  });

  it("takes no other device's text away when it comes out of a tunnel", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    const { draft } = page.draftOf(page.find("原来"));
    draft.edit({ title: "这里写的" });
    await renamed(id);
    clearRequestCache();
    // Now the page itself knows the other title and its revision. The save still has to be
    // measured against 原来, where the typing began; measured against the reloaded task, it would
    // overwrite 那里写的 once the network is back.
    await page.refreshTodoData();
    net.goOffline();
    await draft.leave();
    await net.goOnline();
    expect(await texts()).toEqual(["那里写的"]);
    expect(page.getState().offlineOps).toMatchObject([{ data: { title: "这里写的" } }]);
  });

  it("that was refused waits in the list of changes once its form is left, also when the window is closed", async () => {
    const [one, other] = [await net.add({ title: "甲" }), await net.add({ title: "乙" })];
    const page = await net.openPage();
    net.refuse(/^PUT/, 400);
    net.refuse(/^PUT/, 400);
    const { draft } = page.draftOf(one);
    draft.edit({ description: "写到一半" });
    // A 400 is neither 404 nor above 500, so the silent save rejects instead of being kept as
    // text. The text must nevertheless wait in the list, together with the reason for the refusal.
    await expect(draft.leave()).rejects.toThrow();
    await net.quiet();
    expect([...page.getState().offlineErrors.values()]).toEqual(["服务器不同意"]);

    page.draftOf(other).draft.edit({ title: "乙，还没停笔" });
    page.stop();
    // Stands for closing the window. The second draft was edited but not left, so this event is
    // its last chance to be stored. The page opened next sends both texts.
    net.window.dispatchEvent(new Event("pagehide"));
    await net.openPage();
    expect(await texts()).toEqual(["乙，还没停笔", "甲：写到一半"]);
  });

  it("goes with a task that the user deleted here, but not once it has come back", async () => {
    const { id } = await net.add({ title: "原来" });
    const page = await net.openPage();
    const first = page.find("原来");
    await page.deleteTodo(id);
    // A 404 normally keeps typed text. Here the user deleted the task on this very page, so the
    // text goes with it and the list stays empty. After the undo that no longer holds, and a
    // deletion elsewhere makes the text wait again.
    await expect(describeIt(page, first)).rejects.toMatchObject({ status: 404 });
    expect(page.getState().offlineOps).toEqual([]);

    page.undo();
    await net.quiet();
    const back = page.find("原来");
    await deleted(id);
    clearRequestCache();
    await page.refreshTodoData();
    await describeIt(page, back);
    await net.quiet();
    expect(page.getState().offlineOps).toMatchObject([{ data: { description: "这里写的" } }]);
  });

  it("makes subtasks offline, in their order and once though an answer is lost", async () => {
    const { id } = await net.add({ title: "父" });
    await net.add({ title: "一", parent_id: id });
    const page = await net.openPage();
    net.goOffline();
    for (const title of ["二", "三"]) await page.addSubtask(id, title);
    const below = page.getState().subtasks.get(id);
    expect(below?.map(({ title }) => title)).toEqual([..."一二三"]);
    // The server carries out the creation, but the page does not hear of it and has to send it
    // again. The repeated request must not produce a second 二, and 三 must still come after it.
    net.loseAnswer(/^POST/);
    await net.goOnline();
    await page.flushOfflineQueue();
    expect(await texts()).toEqual(["父", "└ 一", "└ 二", "└ 三"]);
  });
});

/** Each with the request that is refused and the message that tells of it. */
const REFUSED: [string, (page: Page) => Promise<unknown>, RegExp, string][] = [
  ["toggleTodoCompleted", (page) => page.toggleTodoCompleted(page.find("甲").id), /PUT/, "更新失败"],
  ["toggleTodoAbandoned", (page) => page.toggleTodoAbandoned(page.find("甲")), /PUT/, "状态更新失败"],
  ["toggleTodoPinned", (page) => page.toggleTodoPinned(page.find("甲")), /PUT/, "置顶失败"],
  ["updateTodo", (page) => page.updateTodo(page.find("甲").id, { title: "乙" }), /PUT/, "更新失败"],
  ["deleteTodo", (page) => page.deleteTodo(page.find("甲").id), /DELETE/, "删除失败"],
  ["duplicateTodo", (page) => page.duplicateTodo(page.find("甲").id), /POST/, "复制失败"],
  ["addSubtask", (page) => page.addSubtask(page.find("甲").id, "子"), /POST/, "添加子任务失败"],
  ["promoteTodo", (page) => page.promoteTodo(page.find("子任务")), /PUT/, "提升失败"],
  ["moveTodoToList", (page) => page.moveTodoToList(page.find("甲"), 999), /PUT/, "移动失败"],
  ["addTagToTodo", (page) => page.addTagToTodo(page.find("甲"), "家"), /PUT/, "添加标签失败"],
  [
    "dropTodosOnTag",
    (page) => page.dropTodosOnTag(page.find("甲").id, { name: "家" }),
    /PUT/,
    "添加标签失败",
  ],
  [
    "dropTodosOnSmartView",
    (page) => page.dropTodosOnSmartView(page.find("甲").id, "week"),
    /PUT/,
    "安排失败",
  ],
  ["nestTodo", (page) => page.nestTodo(page.find("乙").id, page.find("甲").id), /PUT/, "建立子任务失败"],
  [
    "reorderTodo",
    (page) => page.reorderTodo(page.find("甲").id, page.find("乙").id, "before"),
    /POST/,
    "排序失败",
  ],
];

it.each(REFUSED)("%s puts everything back when the server refuses", async (_name, act, request, message) => {
  const { id } = await net.add({ title: "甲" });
  await net.add({ title: "乙" });
  await net.add({ title: "子任务", parent_id: id });
  const page = await net.openPage();
  // `moveTodoToList` returns without a request when the list is unknown to the page, so list 999
  // has to be put into its state. The server's answer is forced to 403, a status that is told to
  // the user and not kept for later.
  page.setState(({ lists }) => ({ lists: [...lists, { ...lists[0], id: 999, name: "别人的" } as never] }));
  const before = page.getState().todos;
  net.refuse(request, 403);
  await act(page);
  expect(page.messages).toEqual([`错误 ${message}：服务器不同意`]);
  expect(page.getState().todos).toEqual(before);
});

it("deletes a task with all below it and brings them back", async () => {
  const { id } = await net.add({ title: "父" });
  await net.add({ title: "子", parent_id: id });
  const page = await net.openPage();
  // Opens the parent so that deleting it also has to clear the selected task. The undo then
  // restores parent and child with one action.
  page.openTodo(id);
  await page.deleteTodo(id);
  expect(page.getState()).toMatchObject({ todos: [], selectedTodoId: null });
  page.undo();
  await net.quiet();
  expect(page.getState().todos.map(({ title }) => title)).toEqual(["父", "子"]);
});

describe("the batch bar", () => {
  it("acts on all selected tasks, also on one that only waits to be made", async () => {
    const one = await net.add({ title: "一" });
    const page = await net.openPage();
    net.goOffline();
    await page.addTodo({ title: "二" });
    const waiting = page.find("二");
    page.setState({ batchSelection: new Set([one.id, waiting.id]) });
    await page.batchSetDueDate("2025-05-01", "今天");
    // A batch is not kept for later as single changes are. Without a network it fails as a whole,
    // the dates go back to null, and the selection stays so that it can be tried again.
    expect(page.messages).toEqual(["错误 批量排期失败：网络连接失败，请检查网络设置"]);
    expect(page.getState().todos.map(({ due_date }) => due_date)).toEqual([null, null]);
    expect([...page.getState().batchSelection]).toEqual([one.id, waiting.id]);

    net.refuse(/POST \/todos /, 500);
    await net.goOnline();
    await page.runBatchAction("complete");
    await net.quiet();
    expect(await net.todos("completed")).toEqual([{ completed: true }, { completed: true }]);
    expect(page.messages).toContain("已完成 2 个任务");
  });

  // The batch changes the task on the server. If the page kept the old revision, its own next save
  // would look like one that met a change from elsewhere.
  it("keeps the next save free of conflicts", async () => {
    const { id } = await net.add({});
    const page = await net.openPage();
    page.setState({ batchSelection: new Set([id]) });
    await page.batchSetDueDate("2025-05-01", "今天");
    await page.updateTodo(id, { title: "新" }, { silent: true });
    expect(await net.todos("title", "due_date")).toEqual([{ title: "新", due_date: "2025-05-01" }]);
  });
});

it("selects with modifier keys what lies between two rows as the page shows them", async () => {
  for (const title of ["丁", "丙", "乙", "甲"]) await net.add({ title });
  const page = await net.openPage({ address: "view=all" });
  // In groups, 丙 stands before 乙.
  const rows = ["甲", "丙", "乙", "丁"].map((title) => ({ dataset: { taskId: `${page.find(title).id}` } }));
  // Stands in for the rendered rows, from which the range is read: each has its task id as a
  // string in `dataset`, in the order shown.
  Object.assign(document, { querySelectorAll: () => rows });
  const click = (title: string, keys: { shiftKey?: boolean; ctrlKey?: boolean } = {}) =>
    page.selectTodoRow(
      { shiftKey: false, ctrlKey: false, metaKey: false, preventDefault() {}, ...keys },
      page.find(title),
    );
  // Reports titles in the order of `active`, not in that of the rows or of the clicks. This is why
  // the range 甲, 丙, 乙 is listed as 甲, 乙, 丙.
  const selected = () =>
    page.getState().active.flatMap(({ id, title }) => (page.getState().batchSelection.has(id) ? title : []));
  click("乙");
  expect(page.getState().selectedTodoId).toBe(page.find("乙").id);
  click("丁", { shiftKey: true });
  expect(selected()).toEqual(["乙", "丁"]);
  // The range is counted from the last plain click, 乙, and not from 丁, and it replaces the former
  // one: 丁 drops out.
  click("甲", { shiftKey: true });
  expect(selected()).toEqual(["甲", "乙", "丙"]);
  click("乙", { ctrlKey: true });
  expect(selected()).toEqual(["甲", "丙"]);
  click("丁");
  expect(selected()).toEqual([]);
});

describe("dragging a task", () => {
  it("puts it in its new place among all siblings, completed ones too", async () => {
    for (const title of ["丙", "乙", "甲"]) await net.add({ title });
    const page = await net.openPage();
    await page.toggleTodoCompleted(page.find("乙").id);
    // From 甲, 乙, 丙 the move gives 乙, 丙, 甲. The completed 乙 keeps its place in the count, so
    // positions stay valid should it be opened again. Under any sorting but the custom one, as
    // tried further down, a drag gives a hint instead.
    await page.reorderTodo(page.find("甲").id, page.find("丙").id, "after");
    const order = (await net.todos("title", "sort_order")).sort(
      (a, b) => Number(a.sort_order) - Number(b.sort_order),
    );
    expect(order.map(({ title }) => title)).toEqual(["乙", "丙", "甲"]);
    page.setState({ sortBy: "due" });
    await page.reorderTodo(page.find("甲").id, page.find("丙").id, "before");
    expect(page.messages.at(-1)).toBe("提示 切换到“自定义”排序后可拖动调整顺序");
  });

  it("nests it only where the tree allows", async () => {
    const chain: number[] = [];
    // Each task becomes the child of the one before it, and the first gets null as its parent. The
    // result is a single line of four tasks, 0 to 3 levels deep.
    for (const title of ["0", "1", "2", "3"])
      chain.push((await net.add({ title, parent_id: chain.at(-1) ?? null })).id);
    const top = await net.add({ title: "另一棵" });
    const below = await net.add({ title: "其下", parent_id: top.id });
    await net.add({ title: "再下", parent_id: below.id });
    const list = (await net.me("POST /todo-lists", { name: "工作" })).body;
    const elsewhere = await net.add({ title: "别处", list_id: list.id });
    const page = await net.openPage();

    await page.nestTodo(chain[0] ?? 0, chain[2] ?? 0);
    // The moved tree has two levels below its top. Under the task at depth 3 it would reach depth
    // 6, above the limit of 5; under the one at depth 2, as tried last, it reaches exactly 5 and
    // is accepted.
    await page.nestTodo(top.id, chain[3] ?? 0);
    await page.nestTodo(elsewhere.id, top.id);
    expect(net.writes).toEqual([]);
    await page.nestTodo(top.id, chain[2] ?? 0);
    expect(page.messages).toEqual([
      "提示 不能把任务移动到自己的后代任务下",
      "提示 子任务最多支持 5 层",
      "提示 请先将任务移动到同一清单，再建立子任务层级",
      "已将「另一棵」设为子任务",
    ]);
    expect(
      page
        .getState()
        .subtasks.get(chain[2] ?? 0)
        ?.map(({ title }) => title),
    ).toContain("另一棵");
  });

  it("takes the selection along, but only a task that belongs to it", async () => {
    const [one, two, three] = [await net.add({}), await net.add({ tags: "家" }), await net.add({})];
    const page = await net.openPage();
    page.setState({ batchSelection: new Set([one.id, two.id]) });
    // The third task is not selected, so it gets the tag alone. Dragging the second one then takes
    // the first along, although the second has the tag already and must not get it twice. On the
    // last drop nothing is left to add, which gives the hint.
    await page.dropTodosOnTag(three.id, { name: "家" });
    page.setState({ batchSelection: new Set([one.id, two.id]) });
    await page.dropTodosOnTag(two.id, { name: "家" });
    await page.dropTodosOnTag(two.id, { name: "家" });
    expect(page.messages).toEqual(["已添加标签「家」", "已添加标签「家」", "提示 任务已有标签「家」"]);
    expect(await net.todos("tags")).toEqual([{ tags: "家" }, { tags: "家" }, { tags: "家" }]);
  });
});
