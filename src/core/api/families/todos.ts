import type { QuickNote } from "common/notes";
import type { Todo, TodoActivity, TodoAttachment, TodoBatchAction, TodoTag } from "common/tasks";
import { expectOk, postForm } from "../files";
import { ApiError, authorizedFetch, type RequestOptions, readRecord } from "../request";
import { type Change, get, type Id, members, post, put, query, remove, underKey } from "./calls";

/**
 * For `parent_id` being absent and being null differ; for `list_id` null means the same as leaving
 * it out.
 */
export interface TodoFilter {
  list_id?: number | null;
  completed?: boolean;
  /** Present but empty: top-level tasks only. */
  parent_id?: number | null;
  tag?: string;
  assigned_to_me?: boolean;
  /** "yyyy-MM-dd" */
  start_date?: string;
  end_date?: string;
  compact?: boolean;
}

/**
 * `in` asks whether the field is there at all: `{}` gives undefined, `{ parent_id: null }` gives
 * an empty text, and `{ parent_id: 5 }` gives 5. `completed` is passed as it is because false is a
 * filter of its own, while a false `compact` or `assigned_to_me` becomes undefined.
 */
function todoPath(filter: TodoFilter): string {
  const text = members({
    list_id: filter.list_id || undefined,
    completed: filter.completed,
    parent_id: "parent_id" in filter ? filter.parent_id || "" : undefined,
    tag: filter.tag || undefined,
    assigned_to_me: filter.assigned_to_me || undefined,
    start_date: filter.start_date || undefined,
    end_date: filter.end_date || undefined,
    compact: filter.compact || undefined,
  });
  // An empty filter gives the bare path, without a trailing question mark.
  return text ? `/todos?${text}` : "/todos";
}

export const todos = {
  list: (filter: TodoFilter = {}) => get<Todo[]>(todoPath(filter)),
  /** The best few that hold the text in their title or description, subtasks among them. */
  search: (text: string) => get<Todo[]>(`/todos/search${query({ q: text })}`),
  get: (id: Id) => get<Todo>(`/todos/${id}`),
  create: (todo: Partial<Todo>, key?: string) => post<Todo>("/todos", todo, underKey(key)),
  // The time-out alone is copied, so a signal or cache mode in a wider object has no effect.
  update: (id: Id, patch: Change<Todo>, options?: Pick<RequestOptions, "timeoutMs">) =>
    put<Todo>(`/todos/${id}`, patch, { timeoutMs: options?.timeoutMs }),
  delete: (id: Id) => remove(`/todos/${id}`),
  reorder: (items: { id: Id }[]) => post("/todos/reorder", { items }),
  // `extra` is spread last, so a field named `ids` or `action` in it would win.
  batch: (ids: Id[], action: TodoBatchAction, extra?: object) =>
    post<{ todos: Todo[] }>("/todos/batch", { ids, action, ...extra }),
  trash: () => get<Todo[]>("/todos/trash"),
  restore: (id: Id) => post(`/todos/${id}/restore`),
  permanentDelete: (id: Id) => remove(`/todos/${id}/permanent`),
  emptyTrash: () => post("/todos/trash/empty"),
  tags: () => get<TodoTag[]>("/todos/tags"),

  attachments: (id: Id) => get<TodoAttachment[]>(`/todos/${id}/attachments`),
  async uploadAttachment(todoId: Id, file: File) {
    const response = await postForm(`/todos/${todoId}/attachments`, { file });
    return readRecord<TodoAttachment>(await expectOk(response, "附件上传失败"));
  },
  // A refusal raises the fixed text without reading the answer, whereas an upload prefers the
  // server's own.
  async downloadAttachment(attachmentId: Id) {
    const response = await authorizedFetch(`/todo-attachments/${attachmentId}/download`);
    if (!response.ok) throw new ApiError("附件下载失败");
    return response.blob();
  },
  deleteAttachment: (attachmentId: Id) => remove(`/todo-attachments/${attachmentId}`),

  quickNotes: (id: Id) => get<QuickNote[]>(`/todos/${id}/quick-notes`),
  addQuickNote: (todoId: Id, noteId: Id) => post(`/todos/${todoId}/quick-notes/${noteId}`),
  removeQuickNote: (todoId: Id, noteId: Id) => remove(`/todos/${todoId}/quick-notes/${noteId}`),

  activity: (id: Id) => get<TodoActivity[]>(`/todos/${id}/activity`),
  comments: (id: Id) => get(`/todos/${id}/comments`),
  addComment: (id: Id, content: string) => post(`/todos/${id}/comments`, { content }),
  deleteComment: (commentId: Id) => remove(`/todo-comments/${commentId}`),
};
