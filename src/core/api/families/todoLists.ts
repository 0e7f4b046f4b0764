/*
 * Manages to-do lists together with their members and activity. A member is added by account and
 * role, but removed by the member's id.
 */
import type { TodoActivity, TodoList, TodoListMember } from "common/tasks";
import { get, type Id, post, put, remove, underKey } from "./calls";

export const todoLists = {
  list: () => get<TodoList[]>("/todo-lists"),
  // Send the same key when a form is repeated: the list already made then takes the new name.
  create: (list: Partial<TodoList>, key?: string) => post<TodoList>("/todo-lists", list, underKey(key)),
  update: (id: Id, patch: Partial<TodoList>) => put<TodoList>(`/todo-lists/${id}`, patch),
  delete: (id: Id) => remove(`/todo-lists/${id}`),
  members: (id: Id) => get<TodoListMember[]>(`/todo-lists/${id}/members`),
  activity: (id: Id) => get<TodoActivity[]>(`/todo-lists/${id}/activity`),
  addMember: (id: Id, account: string, role: string) =>
    post<TodoListMember>(`/todo-lists/${id}/members`, { account, role }),
  removeMember: (id: Id, memberId: Id) => remove(`/todo-lists/${id}/members/${memberId}`),
};
