import type { Todo, TodoTag } from "common/tasks";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../../testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;

beforeEach(async () => {
  server = startBackend();
  me = server.enter("alice");
  for (const tags of ["手动,工作/周报,家", "工作", "工作室", null])
    await me("POST /todos", { title: "任务", tags });
});
afterEach(() => server.close());

const tags = async (): Promise<TodoTag[]> => (await me("GET /todos/tags")).body;
const counts = async () => Object.fromEntries((await tags()).map(({ name, count }) => [name, count]));
const inTodos = async () => (await me("GET /todos")).body.map((todo: Todo) => todo.tags).reverse();
const idOf = async (name: string) => (await tags()).find((tag) => tag.name === name)?.id;

test("typed tags are listed with an id, source tags are not; a tag counts what choosing it shows", async () => {
  expect(await counts()).toEqual({ 工作: 2, "工作/周报": 1, 工作室: 1, 家: 1 });
  expect((await tags())[0]).toMatchObject({ id: expect.any(Number), color: "#94a3b8" });
  expect((await me("POST /todo-tags", { name: "云笔记" })).status).toBe(200);
  for (const name of ["云笔记", "工作室"]) {
    const { status, body } = await me("POST /todo-tags", { name });
    expect([status, body.error]).toEqual([400, expect.stringContaining("已存在同名标签")]);
  }
});

test("a new path moves the tags below it and the paths in every task, by whole segments", async () => {
  const renamed = await me(`PUT /todo-tags/${await idOf("工作")}`, { name: "项目/甲" });
  expect(renamed.body).toMatchObject({ name: "项目/甲", count: 2 });
  expect(await inTodos()).toEqual(["手动,项目/甲/周报,家", "项目/甲", "工作室", null]);
  expect(await counts()).toEqual({ "项目/甲": 2, "项目/甲/周报": 1, 工作室: 1, 家: 1 });
  expect((await me(`PUT /todo-tags/${await idOf("家")}`, { name: "工作室" })).status).toBe(400);
});

test("a deleted tag goes with the tags below it, out of all tasks", async () => {
  await me(`DELETE /todo-tags/${await idOf("工作")}`);
  expect(await inTodos()).toEqual(["手动,家", null, "工作室", null]);
  expect(await counts()).toEqual({ 工作室: 1, 家: 1 });
});
