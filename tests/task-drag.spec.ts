import type { Todo, TodoList, TodoListFolder, TodoSection } from "common/tasks";
import { carry, drag, moveOver, place, sidebar, task } from "./support/task-page";
import { expect, test } from "./support/test";

const UPPER = 0.2;
const LOWER = 0.8;

test("folders, lists and smart views go where they are dropped, and stay there", async ({
  page,
  backend,
  account,
}) => {
  const folder = await backend.call<TodoListFolder>(account, "/todo-list-folders", { name: "工作" });
  await backend.call(account, "/todo-list-folders", { name: "家" });
  for (const name of ["周报", "项目"])
    await backend.call(account, "/todo-lists", { name, folder_id: folder.id });
  for (const name of ["读书", "财务"]) await backend.call(account, "/todo-lists", { name });
  await page.goto("/#/todos");

  const order = (name: string) =>
    sidebar(page)
      .getByRole("region", { name, exact: true })
      .locator("[draggable=true]")
      .evaluateAll((rows) => rows.map((row) => row.querySelector("button")?.title).join(" "));
  await expect.poll(() => order("清单")).toBe("工作 周报 项目 家 读书 财务");

  for (const [dragged, target, height, expected] of [
    ["家", "工作", UPPER, "家 工作 周报 项目 读书 财务"],
    ["财务", "读书", UPPER, "家 工作 周报 项目 财务 读书"],
    ["财务", "家", LOWER, "家 财务 工作 周报 项目 读书"],
    ["周报", "读书", LOWER, "家 财务 工作 项目 读书 周报"],
    ["读书", "财务", UPPER, "家 读书 财务 工作 项目 周报"],
    ["家", "工作", LOWER, "工作 项目 家 读书 财务 周报"],
  ] as const) {
    await drag(page, place(page, dragged), place(page, target), height);
    await expect.poll(() => order("清单"), `${dragged} to ${target}`).toBe(expected);
  }
  // Just above the first row.
  await carry(page, place(page, "财务"), place(page, "工作"), -0.1);
  await expect(page.getByText("放到最前")).toBeVisible();
  await page.mouse.up();
  await expect.poll(() => order("清单")).toBe("财务 工作 项目 家 读书 周报");

  await drag(page, place(page, "明天"), place(page, "收集箱"));
  await expect(sidebar(page).locator("[draggable=true]").first()).toHaveText("明天");

  await expect
    .poll(() => backend.call(account, "/settings"))
    .toMatchObject({ todoSmartViewOrder: expect.stringMatching(/^\["tomorrow","inbox"/) });
  await page.reload();
  await expect.poll(() => order("清单")).toBe("财务 工作 项目 家 读书 周报");
});

test("tasks dropped on places are moved, tagged and scheduled, with all that are selected", async ({
  page,
  backend,
  account,
}) => {
  const folder = await backend.call<TodoListFolder>(account, "/todo-list-folders", { name: "家务" });
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "搬家", folder_id: folder.id });
  await backend.call(account, "/todo-tags", { name: "重" });
  for (const title of ["沙发", "书架", "花盆", "台灯"]) await backend.call(account, "/todos", { title });
  await page.goto("/#/todos?view=all");
  for (const title of ["沙发", "书架", "花盆"])
    await task(page, title).click({ modifiers: ["ControlOrMeta"] });
  await place(page, "家务").click();
  await expect(place(page, "搬家")).toHaveCount(0);
  await carry(page, task(page, "书架"), place(page, "家务"));
  // Held over a closed folder, they open it.
  await expect(place(page, "搬家")).toBeVisible();
  await moveOver(page, place(page, "搬家"));
  await page.mouse.up();
  await expect(page.getByText("已将 3 个任务移到「搬家」")).toBeVisible();

  await drag(page, task(page, "沙发"), place(page, "重"));
  await expect(page.getByText("已添加标签「重」")).toBeVisible();
  await drag(page, task(page, "台灯"), place(page, "明天"));
  await expect(page.getByText("已安排到「明天」")).toBeVisible();
  // No day of its own.
  await drag(page, task(page, "花盆"), place(page, "已完成"));

  const todos = await backend.call<Todo[]>(account, "/todos");
  const found = Object.fromEntries(todos.map((todo) => [todo.title, todo]));
  expect(found).toMatchObject({
    沙发: { list_id: list.id, tags: "重", due_date: null },
    书架: { list_id: list.id, tags: null },
    花盆: { list_id: list.id, completed: false, due_date: null },
    台灯: { tags: null, due_date: expect.any(String) },
  });
});

test("a task dropped on another goes beside it, and below it with Shift", async ({
  page,
  backend,
  account,
}) => {
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "搬家" });
  const add = (title: string, fields: Partial<Todo> = {}) =>
    backend.call<Todo>(account, "/todos", { title, list_id: list.id, ...fields });
  for (const title of ["丁", "丙", "乙"]) await add(title);
  const first = await add("甲");
  for (const title of ["甲一", "甲二"]) await add(title, { parent_id: first.id });
  await page.goto(`/#/todos?list=${list.id}`);
  const rows = page.locator("[data-task-id] .task-title");
  await expect(rows).toHaveText(["甲", "甲一", "甲二", "乙", "丙", "丁"]);

  await drag(page, task(page, "丁"), task(page, "乙"), UPPER);
  await expect(rows).toHaveText(["甲", "甲一", "甲二", "丁", "乙", "丙"]);
  // The subtask alone, not the task that holds it.
  await drag(page, task(page, "甲一"), task(page, "甲二"), LOWER);
  await expect(rows).toHaveText(["甲", "甲二", "甲一", "丁", "乙", "丙"]);

  // The key counts at the moment of the drop, whatever was marked before.
  const nest = page.getByText("设为子任务", { exact: true });
  await carry(page, task(page, "丙"), task(page, "丁"), UPPER);
  await expect(nest).toHaveCount(0);
  await page.keyboard.down("Shift");
  await moveOver(page, task(page, "丁"), UPPER);
  await expect(nest).toBeVisible();
  await page.keyboard.up("Shift");
  await page.mouse.up();
  await expect(rows).toHaveText(["甲", "甲二", "甲一", "丙", "丁", "乙"]);

  await page.keyboard.down("Shift");
  await drag(page, task(page, "乙"), task(page, "丁"));
  await page.keyboard.up("Shift");
  await expect(page.getByText("已将「乙」设为子任务")).toBeVisible();
  await page.reload();
  await expect(rows).toHaveText(["甲", "甲二", "甲一", "丙", "丁", "乙"]);
  await expect(task(page, "乙").getByRole("button", { name: "提升一级" })).toBeAttached();
});

test("a task dropped in another section belongs to it, also beside a task there", async ({
  page,
  backend,
  account,
}) => {
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "搬家" });
  const sections: TodoSection[] = [];
  for (const name of ["本周", "以后"])
    sections.push(await backend.call(account, `/todo-lists/${list.id}/sections`, { name }));
  const [week, later] = sections.map(({ id }) => id);
  for (const [title, section_id] of [
    ["丙", later],
    ["乙", week],
    ["甲", week],
  ] as const)
    await backend.call(account, "/todos", { title, section_id, list_id: list.id });
  await page.goto(`/#/todos?list=${list.id}`);

  const written: string[] = [];
  page.on("request", (request) => {
    if (request.method() !== "GET" && request.url().includes("/todos")) written.push(request.url());
  });
  await drag(page, task(page, "甲"), task(page, "乙"), LOWER);
  await drag(page, task(page, "乙"), task(page, "丙"), UPPER);
  await expect(page.getByText("任务已移入分区")).toHaveCount(1);
  await expect(page.locator("[data-task-id] .task-title")).toHaveText(["甲", "乙", "丙"]);
  await drag(page, task(page, "丙"), page.getByRole("button", { name: /^无分区/ }));
  await expect(page.getByText("任务已移出分区")).toBeVisible();

  const todos = await backend.call<Todo[]>(account, "/todos");
  expect(Object.fromEntries(todos.map(({ title, section_id }) => [title, section_id]))).toEqual({
    甲: week,
    乙: later,
    丙: null,
  });
  // A task that stays in its section is not put into it again.
  expect(written.map((url) => url.split("/").at(-1)).sort()).toEqual([
    "batch",
    "batch",
    "reorder",
    "reorder",
  ]);
});

test("in a section, a subtask dropped below its siblings becomes the last one, on the heading a task of its own", async ({
  page,
  backend,
  account,
}) => {
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "搬家" });
  const section = await backend.call<TodoSection>(account, `/todo-lists/${list.id}/sections`, {
    name: "本周",
  });
  const parent = await backend.call<Todo>(account, "/todos", {
    title: "甲",
    list_id: list.id,
    section_id: section.id,
  });
  for (const title of ["甲一", "甲二", "甲三"])
    await backend.call(account, "/todos", { title, parent_id: parent.id });
  await page.goto(`/#/todos?list=${list.id}`);
  const family = async () => {
    const todos = await backend.call<Todo[]>(account, "/todos");
    return todos.map(({ title, subtasks }) =>
      [title, ...(subtasks ?? []).map((todo) => todo.title)].join(" "),
    );
  };

  await drag(page, task(page, "甲一"), page.getByPlaceholder("添加子任务"));
  await expect.poll(family).toEqual(["甲 甲二 甲三 甲一"]);
  await expect(page.locator("[data-task-id] .task-title")).toHaveText(["甲", "甲二", "甲三", "甲一"]);
  await drag(page, task(page, "甲二"), page.getByRole("button", { name: /^本周/ }));
  await expect.poll(family).toEqual(expect.arrayContaining(["甲 甲三 甲一", "甲二"]));
});
