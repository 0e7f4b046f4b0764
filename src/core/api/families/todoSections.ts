import type { TodoSection } from "common/tasks";
import { get, type Id, postOnce, put, remove } from "./calls";

export const todoSections = {
  /** The sections of all lists. */
  list: () => get<TodoSection[]>("/todo-sections"),
  create: (listId: Id, name: string) => postOnce<TodoSection>(`/todo-lists/${listId}/sections`, { name }),
  update: (id: Id, patch: Partial<TodoSection>) => put<TodoSection>(`/todo-sections/${id}`, patch),
  delete: (id: Id) => remove(`/todo-sections/${id}`),
};
