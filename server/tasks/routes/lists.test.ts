import type { Todo, TodoList, TodoSection } from "common/tasks";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { startBackend } from "../../testing";
import { createLists } from "../lists";

type Client = ReturnType<typeof server.enter>;
let server: ReturnType<typeof startBackend>;
let alice: Client;
let bob: Client;

beforeEach(() => {
  server = startBackend();
  alice = server.enter("alice");
  bob = server.enter("bob");
});
afterEach(() => server.close());

const makeList = async (name: string): Promise<TodoList> => (await alice("POST /todo-lists", { name })).body;
const add = async (fields: object, who = alice): Promise<Todo> =>
  (await who("POST /todos", { title: "任务", ...fields })).body;
const listsOf = async (who: Client): Promise<TodoList[]> => (await who("GET /todo-lists")).body;
const todosOf = async (who: Client): Promise<Todo[]> => (await who("GET /todos")).body;

test("every account has an inbox that stays; a list counts what it shows", async () => {
  const list = await makeList("工作");
  expect(list).toMatchObject({ access_role: "owner", shared: false, total_todos: 0, sort_order: 0 });
  const done = await add({ list_id: list.id });
  await alice(`PUT /todos/${done.id}`, { completed: true });
  const open = await add({ list_id: list.id });
  await add({ parent_id: open.id });
  await add({ list_id: list.id, abandoned: true });
  await alice(`DELETE /todos/${(await add({ list_id: list.id })).id}`);

  const [inbox, work] = await listsOf(alice);
  expect(inbox).toMatchObject({ name: "收集箱", total_todos: 0, owner_name: "alice" });
  expect(work).toEqual({ ...list, total_todos: 2, completed_todos: 1 });
  for (const [route, body] of [
    [`DELETE /todo-lists/${inbox?.id}`, undefined],
    [`PUT /todo-lists/${inbox?.id}`, { name: "别的" }],
    [`POST /todo-lists/${inbox?.id}/members`, { account: "bob" }],
  ] as const) {
    expect((await alice(route, body)).status).toBe(400);
  }
});

test("no list takes the inbox's name, and one that has it from before can still be changed", async () => {
  const refusal = { status: 400, body: { error: "已经有收集箱了，请换一个名称" } };
  const { id } = await makeList("工作");
  for (const name of ["收集箱", "收件箱"]) {
    expect(await alice("POST /todo-lists", { name })).toMatchObject(refusal);
    expect(await alice(`PUT /todo-lists/${id}`, { name })).toMatchObject(refusal);
  }
  createLists(server.backend).lists.update(alice.userId, id, { name: "收件箱" });
  for (const change of [{ name: "收件箱", color: "#10b981" }, { name: "工作" }])
    expect(await alice(`PUT /todo-lists/${id}`, change)).toMatchObject({ status: 200, body: change });
});

test("deleting a list moves its tasks to the inbox and destroys none", async () => {
  const list = await makeList("临时");
  const section = (await alice(`POST /todo-lists/${list.id}/sections`, { name: "本周" })).body;
  const parent = await add({ list_id: list.id, section_id: section.id });
  await add({ parent_id: parent.id });
  expect((await alice(`DELETE /todo-lists/${list.id}`)).body).toEqual({});
  const inbox = (await listsOf(alice))[0]?.id;
  expect(await todosOf(alice)).toMatchObject([
    { id: parent.id, list_id: inbox, section_id: null, subtasks: [{ list_id: inbox }] },
  ]);
  expect((await alice("GET /todo-sections")).body).toEqual([]);
});

test("dissolving a folder leaves its lists outside", async () => {
  const folder = (await alice("POST /todo-list-folders", { name: "生活" })).body;
  const list = (await alice("POST /todo-lists", { name: "家", folder_id: folder.id })).body;
  expect(list.folder_id).toBe(folder.id);
  await alice(`DELETE /todo-list-folders/${folder.id}`);
  expect((await listsOf(alice)).map(({ folder_id }) => folder_id)).toEqual([null, null]);
});

describe("sections", () => {
  const sections = async (): Promise<TodoSection[]> => (await alice("GET /todo-sections")).body;

  test("change places by two requests, and keep distinct places when one of them is lost", async () => {
    const { id } = await makeList("工作");
    for (const name of ["甲", "乙", "丙"]) await alice(`POST /todo-lists/${id}/sections`, { name });
    const [first, second] = await sections();
    if (!first || !second) throw new Error("no sections");
    const toSecondPlace = [`PUT /todo-sections/${first.id}`, { sort_order: second.sort_order }] as const;
    const toFirstPlace = [`PUT /todo-sections/${second.id}`, { sort_order: first.sort_order }] as const;
    const names = async () => (await sections()).map(({ name }) => name).join("");
    await alice(...toSecondPlace);
    expect(await names()).toBe("乙甲丙");
    await alice(...toFirstPlace);
    expect(await names()).toBe("乙甲丙");
    expect(new Set((await sections()).map(({ sort_order }) => sort_order)).size).toBe(3);
  });

  test("leave their tasks in the list when they go", async () => {
    const { id } = await makeList("工作");
    const section = (await alice(`POST /todo-lists/${id}/sections`, { name: "本周" })).body;
    await add({ list_id: id, section_id: section.id });
    await alice(`DELETE /todo-sections/${section.id}`);
    expect(await todosOf(alice)).toMatchObject([{ list_id: id, section_id: null }]);
  });
});

describe("a shared list", () => {
  let list: TodoList;
  let todo: Todo;
  const share = (role: string) => alice(`POST /todo-lists/${list.id}/members`, { account: "Bob", role });

  beforeEach(async () => {
    list = await makeList("装修");
    todo = await add({ title: "刷墙", list_id: list.id });
    await add({ title: "私事" });
  });

  test("shows its tasks to a viewer, who changes none of them", async () => {
    expect((await bob(`GET /todos/${todo.id}`)).status).toBe(404);
    await share("viewer");
    expect(await listsOf(bob)).toMatchObject([
      { name: "收集箱" },
      { name: "装修", access_role: "viewer", owner_name: "alice", shared: true, total_todos: 1 },
    ]);
    expect(await todosOf(bob)).toMatchObject([{ title: "刷墙", access_role: "viewer" }]);
    for (const [route, body] of [
      [`PUT /todos/${todo.id}`, { title: "改" }],
      [`DELETE /todos/${todo.id}`, undefined],
      ["POST /todos", { title: "新", list_id: list.id }],
      ["POST /todos/batch", { ids: [todo.id], action: "complete" }],
      ["POST /todos/reorder", { items: [{ id: 1 }, { id: todo.id }] }],
      [`PUT /todo-lists/${list.id}`, { name: "我的" }],
      [`POST /todo-lists/${list.id}/sections`, { name: "新" }],
    ] as const) {
      expect([route, (await bob(route, body)).status]).toEqual([route, 403]);
    }
    // Where the list stands among the own ones is the viewer's own affair.
    await bob(`PUT /todo-lists/${list.id}`, { sort_order: 7 });
    expect([(await listsOf(bob))[1]?.sort_order, (await listsOf(alice))[1]?.sort_order]).toEqual([7, 0]);
    await bob("POST /todo-lists", { name: "新的" });
    expect((await listsOf(bob)).map(({ name }) => name)).toEqual(["收集箱", "装修", "新的"]);
  });

  test("lets an editor work in it and names assignees until they leave", async () => {
    expect((await alice(`PUT /todos/${todo.id}`, { assignee_id: bob.userId })).status).toBe(400);
    await share("editor");
    await alice(`PUT /todos/${todo.id}`, { assignee_id: bob.userId });
    const added = await add({ title: "买漆", list_id: list.id }, bob);
    expect(added.access_role).toBe("editor");
    await bob(`PUT /todos/${todo.id}`, { completed: true });
    const actions = (await alice(`GET /todos/${todo.id}/activity`)).body;
    expect(actions[0]).toMatchObject({ action: "completed", actor_name: "bob" });
    expect((await bob("GET /todos?assigned_to_me=true")).body).toMatchObject([
      { id: todo.id, assignee_name: "bob" },
    ]);

    await bob(`DELETE /todo-lists/${list.id}/members/${bob.userId}`);
    expect(await todosOf(bob)).toEqual([]);
    expect((await alice(`GET /todos/${todo.id}`)).body).toMatchObject({ assignee_id: null });
    expect((await todosOf(alice)).map(({ title }) => title)).toContain("买漆");
  });

  test("gives a task with all that hangs on it to whoever moves it into an own list", async () => {
    await share("editor");
    const own = (await bob("POST /todo-lists", { name: "我的" })).body.id;
    const step = await add({ title: "补缝", parent_id: todo.id });
    const moved = await bob(`PUT /todos/${todo.id}`, { list_id: own });
    expect(moved.body).toMatchObject({ id: todo.id, list_id: own, access_role: "owner" });
    expect((await alice(`GET /todos/${todo.id}`)).status).toBe(404);
    expect(await todosOf(bob)).toMatchObject([{ id: todo.id, subtasks: [{ id: step.id, list_id: own }] }]);
    const actions = (await bob(`GET /todos/${todo.id}/activity`)).body;
    expect(actions.map(({ action }: { action: string }) => action)).toEqual([
      "moved",
      "subtask_created",
      "created",
    ]);
  });
});
