import type { TodoTag } from "common/tasks";
import { type Id, postOnce, put, remove } from "./calls";

/** Tags of tasks; `todos.tags` lists them. */
export const todoTags = {
  create: (tag: Partial<TodoTag>) => postOnce<TodoTag>("/todo-tags", tag),
  update: (id: Id, patch: Partial<TodoTag>) => put<TodoTag>(`/todo-tags/${id}`, patch),
  delete: (id: Id) => remove(`/todo-tags/${id}`),
};
