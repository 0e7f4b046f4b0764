/*
 * Reads and edits the sections of to-do lists.
 */
import type { TodoSection } from "common/tasks";
import { get, type Id, post, put, remove, underKey } from "./calls";

export const todoSections = {
  /** The sections of all lists. */
  list: () => get<TodoSection[]>("/todo-sections"),
  // The key counts within one list, so the same key makes a separate section in another list.
  create: (listId: Id, name: string, key?: string) =>
    post<TodoSection>(`/todo-lists/${listId}/sections`, { name }, underKey(key)),
  update: (id: Id, patch: Partial<TodoSection>) => put<TodoSection>(`/todo-sections/${id}`, patch),
  delete: (id: Id) => remove(`/todo-sections/${id}`),
};
