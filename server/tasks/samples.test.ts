import type { Todo } from "common/tasks";
import { expect, test } from "vitest";
import { startBackend } from "../testing";
import { addSampleTasks } from "./samples";

test.each([
  [0, 7],
  [3, 250],
])("%i lists with %i tasks hold exactly as many, no name twice in a list", async (lists, tasks) => {
  const server = startBackend();
  const me = server.enter("alice");
  addSampleTasks(server.backend, me.userId, { lists, tasks });
  const top: Todo[] = (await me("GET /todos")).body;
  expect(top.flatMap(({ subtasks = [] }) => [0, ...subtasks])).toHaveLength(tasks);
  expect(new Set(top.map(({ list_id, title }) => `${list_id} ${title}`)).size).toBe(top.length);
  expect((await me("GET /todo-lists")).body).toHaveLength(lists + 1);
  server.close();
});
