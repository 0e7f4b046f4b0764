import type { TodoListFolder } from "common/tasks";
import { get, type Id, postOnce, put, remove } from "./calls";

export const todoListFolders = {
  list: () => get<TodoListFolder[]>("/todo-list-folders"),
  create: (folder: Partial<TodoListFolder>) => postOnce<TodoListFolder>("/todo-list-folders", folder),
  update: (id: Id, patch: Partial<TodoListFolder>) => put<TodoListFolder>(`/todo-list-folders/${id}`, patch),
  delete: (id: Id) => remove(`/todo-list-folders/${id}`),
};
