/*
 * Checks that repeating a creation after its answer was lost leaves one record, not two. Each test
 * gets its own world from `createTestWindow` and uses the real calls of `api` against it.
 * `loseAnswer` makes the next matching request fail for the caller.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestWindow } from "../testing-window";
import { api } from ".";

let world: ReturnType<typeof createTestWindow>;
beforeEach(() => {
  world = createTestWindow();
});
afterEach(() => world.close());

test.each([
  ["清单", (name: string, key: string) => api.todoLists.create({ name }, key), () => api.todoLists.list()],
  [
    "清单文件夹",
    (name: string, key: string) => api.todoListFolders.create({ name }, key),
    () => api.todoListFolders.list(),
  ],
  ["标签", (name: string, key: string) => api.todoTags.create({ name }, key), () => api.todos.tags()],
  [
    "笔记本",
    (name: string, key: string) => api.cloudNotes.createNotebook(name, undefined, key),
    async () => (await api.cloudNotes.list()).notebooks,
  ],
  [
    "笔记本分组",
    (name: string, key: string) => api.cloudNotes.createNotebookGroup(name, key),
    async () => (await api.cloudNotes.list()).notebook_groups,
  ],
])("%s: with its name corrected after a lost answer, it is made once", async (_, make, all) => {
  const before = (await all()).length;
  world.loseAnswer(/^POST/);
  await expect(make("读书", "one form")).rejects.toThrow("网络连接失败");
  // The same key with another name answers with the record under its new name, and a further
  // repeat gives the same id.
  const made = await make("阅读", "one form");
  expect(made).toMatchObject({ name: "阅读" });
  expect(await make("阅读", "one form")).toMatchObject({ id: made.id });
  await make("读书", "the next form");
  const names = (await all()).map(({ name }) => name);
  // Four calls of `make` add two records, one for each key.
  expect(names).toHaveLength(before + 2);
  expect(names).toEqual(expect.arrayContaining(["阅读", "读书"]));
});

// Within a list the second name replaces the first, as both use one key; the other list still gets
// its own section. So four creations leave two sections, both named "下周".
test("a section is made once in each list", async () => {
  const lists = [await api.todoLists.create({ name: "甲" }), await api.todoLists.create({ name: "乙" })];
  for (const { id } of lists)
    for (const name of ["本周", "下周"]) await api.todoSections.create(id, name, "one form");
  const sections = (await api.todoSections.list()).map(({ list_id, name }) => [list_id, name]);
  expect(sections).toEqual(lists.map(({ id }) => [id, "下周"]));
});

// No key is passed here. After a failure the next call for the same task replaces the content;
// after a success, a further call adds a second note.
test("the note of a task is made once after a lost answer, and wanted again it is made again", async () => {
  const { id: target_id } = await api.todos.create({ title: "读完第一章" });
  const make = (content: string) =>
    api.cloudNotes.createLinked({ type: "todo", target_id, title: "第一章", content });
  const contents = async () =>
    (await api.cloudNotes.linkedNotes("todo", target_id)).map(({ content }) => content);
  world.loseAnswer(/^POST/);
  await expect(make("一")).rejects.toThrow("网络连接失败");
  await make("一、二");
  expect(await contents()).toEqual(["一、二"]);
  await make("三");
  // Sorted because the order of the linked notes is not what is being tested.
  expect((await contents()).sort()).toEqual(["一、二", "三"]);
});
