/*
 * Reads the reading workspace, steers its sync job and exports books. What is posted goes through
 * `postLong`, which allows 120 seconds; the reads keep the usual time-out unless the caller's
 * options say otherwise.
 */
import type {
  ReadingBookExport,
  ReadingItemPage,
  ReadingOfficialKind,
  ReadingSyncJob,
  ReadingSyncRequest,
  ReadingWorkspaceState,
} from "common/reading";
import type { RequestOptions } from "../request";
import { FRESH, get, type Id, members, post } from "./calls";

const BASE = "/reading/workspace";
/** The server answers these after the book service has. */
const postLong = <Answer = unknown>(path: string, body: object) =>
  post<Answer>(BASE + path, body, { timeoutMs: 120_000 });

export const readingWorkspaceApi = {
  get: (options?: RequestOptions) => get<ReadingWorkspaceState>(BASE, options),
  items: (filter: Record<string, string | number | boolean> = {}, options?: RequestOptions) =>
    get<ReadingItemPage>(`${BASE}/items?${members(filter)}`, options),
  sync: (options: ReadingSyncRequest = {}) => postLong<ReadingSyncJob>("/sync", options),
  // A plain read may be answered from the cache for five minutes, which would hide how the job
  // moves on. Null stands for no job.
  syncStatus: () => get<ReadingSyncJob | null>(`${BASE}/sync`, FRESH),
  pause: () => postLong<ReadingSyncJob>("/sync/pause", {}),
  exportBook: (bookId: Id) => get<ReadingBookExport>(`${BASE}/books/${bookId}/export`),
  official: (kind: ReadingOfficialKind, data: object = {}) =>
    postLong<{ data: unknown; fetched_at: string }>(`/official/${kind}`, data),
};
