/*
 * Creates, changes and deletes task tags. A creation repeated under its key alters the first tag
 * instead of adding one.
 */
import type { TodoTag } from "common/tasks";
import { type Id, post, put, remove, underKey } from "./calls";

/** Tags of tasks; `todos.tags` lists them. */
export const todoTags = {
  create: (tag: Partial<TodoTag>, key?: string) => post<TodoTag>("/todo-tags", tag, underKey(key)),
  update: (id: Id, patch: Partial<TodoTag>) => put<TodoTag>(`/todo-tags/${id}`, patch),
  delete: (id: Id) => remove(`/todo-tags/${id}`),
};
