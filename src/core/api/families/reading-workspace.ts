import type { ReadingItem, ReadingSyncJob, ReadingWorkspaceState } from "../records";
import type { RequestOptions } from "../request";
import { get, type Id, members, post } from "./calls";

const BASE = "/reading/workspace";
/** The server answers these after the book service has. */
const postLong = <Answer = unknown>(path: string, body: object) =>
  post<Answer>(BASE + path, body, { timeoutMs: 120_000 });

export const readingWorkspaceApi = {
  get: (options?: RequestOptions) => get<ReadingWorkspaceState>(BASE, options),
  items: (filter: Record<string, string | number | boolean> = {}, options?: RequestOptions) =>
    get<{ items: ReadingItem[]; next_cursor?: unknown }>(`${BASE}/items?${members(filter)}`, options),
  sync: (options: object = {}) => postLong<ReadingSyncJob>("/sync", options),
  syncStatus: () => get<ReadingSyncJob | null>(`${BASE}/sync`, { cache: "no-store" }),
  pause: () => postLong<ReadingSyncJob>("/sync/pause", {}),
  exportBook: (bookId: Id) => get<{ title: string; content: string }>(`${BASE}/books/${bookId}/export`),
  official: (action: string, data: object = {}) =>
    postLong<{ data: unknown; fetched_at: string }>(`/official/${action}`, data),
};
