/*
 * Lists, creates, changes and deletes the folders of to-do lists. Creating again with the same key
 * updates the folder already made.
 */
import type { TodoListFolder } from "common/tasks";
import { get, type Id, post, put, remove, underKey } from "./calls";

export const todoListFolders = {
  list: () => get<TodoListFolder[]>("/todo-list-folders"),
  create: (folder: Partial<TodoListFolder>, key?: string) =>
    post<TodoListFolder>("/todo-list-folders", folder, underKey(key)),
  update: (id: Id, patch: Partial<TodoListFolder>) => put<TodoListFolder>(`/todo-list-folders/${id}`, patch),
  delete: (id: Id) => remove(`/todo-list-folders/${id}`),
};
