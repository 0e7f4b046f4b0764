/*
 * Lists the notifications about tasks and marks them as read.
 */
import { get, type Id, put } from "./calls";

export const todoNotifications = {
  list: () => get("/todo-notifications"),
  read: (id: Id) => put(`/todo-notifications/${id}/read`),
  readAll: () => put("/todo-notifications/read-all"),
};
