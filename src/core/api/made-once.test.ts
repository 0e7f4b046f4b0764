import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestWindow } from "../testing-window";
import { api } from ".";

let world: ReturnType<typeof createTestWindow>;
beforeEach(() => {
  world = createTestWindow();
});
afterEach(() => world.close());

const named = { name: "读书" };

test.each([
  ["清单", () => api.todoLists.create(named), () => api.todoLists.list()],
  ["清单文件夹", () => api.todoListFolders.create(named), () => api.todoListFolders.list()],
  ["标签", () => api.todoTags.create(named), () => api.todos.tags()],
  [
    "笔记本",
    () => api.cloudNotes.createNotebook("读书"),
    async () => (await api.cloudNotes.list()).notebooks,
  ],
  [
    "笔记本分组",
    () => api.cloudNotes.createNotebookGroup("读书"),
    async () => (await api.cloudNotes.list()).notebook_groups,
  ],
])("%s: pressed again after a lost answer, it is made once", async (_, make, all) => {
  const count = async () => (await all()).filter(({ name }) => name === "读书").length;
  world.loseAnswer(/^POST/);
  await expect(make()).rejects.toThrow("网络连接失败");
  expect(await make()).toMatchObject(named);
  expect(await count()).toBe(1);
});

test("a section and the note of a task are made once, and wanted again they are made again", async () => {
  const { id: list } = await api.todoLists.create(named);
  const { id: target_id } = await api.todos.create({ title: "读完第一章" });
  const makes = [
    () => api.todoSections.create(list, "本周"),
    () => api.cloudNotes.createLinked({ type: "todo", target_id, title: "第一章" }),
  ];
  for (const make of makes) {
    world.loseAnswer(/^POST/);
    await expect(make()).rejects.toThrow("网络连接失败");
    await make();
  }
  expect(await api.todoSections.list()).toHaveLength(1);
  expect(await api.cloudNotes.linkedNotes("todo", target_id)).toHaveLength(1);
  for (const make of makes) await make();
  expect(await api.todoSections.list()).toHaveLength(2);
  expect(await api.cloudNotes.linkedNotes("todo", target_id)).toHaveLength(2);
});
