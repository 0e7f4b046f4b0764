/*
 * Turns each operation on quick notes into one request below `/notes`. List filters pass through
 * `filterKeys` before they become part of the address, so `list` and `listPage` name the same
 * filter alike. Notes travel as JSON through the shared helpers, while images and archives go as
 * forms through `postForm` and must pass `expectOk` before their answer is read.
 */
import type {
  FlomoImportResult,
  QuickNote,
  QuickNoteConnections,
  QuickNoteListPage,
  QuickNoteReview,
  QuickNoteStats,
  QuickNoteVersion,
} from "common/notes";
import { expectOk, postForm } from "../files";
import { readRecord } from "../request";
import { type Change, evenFalse, get, type Id, post, put, query, remove, underKey } from "./calls";

/**
 * The fields bear the names that go into the address. A new field must also be added to
 * `filterKeys`, which copies them one by one; otherwise it never reaches the server.
 */
export interface QuickNoteFilter {
  tag?: string;
  search?: string;
  is_daily?: boolean;
  daily_date?: string;
  trash?: boolean;
  from?: string;
  to?: string;
  has_image?: boolean;
  untagged?: boolean;
  pinned?: boolean;
  has_open_task?: boolean;
  sort?: string;
}

/** The keys stand in a fixed order, so that equal filters share one cached answer. */
const filterKeys = (filter: QuickNoteFilter) => ({
  tag: filter.tag,
  search: filter.search,
  is_daily: evenFalse(filter.is_daily),
  daily_date: filter.daily_date,
  trash: filter.trash,
  from: filter.from,
  to: filter.to,
  has_image: evenFalse(filter.has_image),
  untagged: filter.untagged,
  pinned: evenFalse(filter.pinned),
  has_open_task: evenFalse(filter.has_open_task),
  sort: filter.sort,
});

export const notes = {
  list: (filter: QuickNoteFilter = {}) => get<QuickNote[]>(`/notes${query(filterKeys(filter))}`),
  // A negative offset is raised to the start: -10 is sent as "0", 100 as "100". The page size goes
  // out as given.
  listPage: (filter: QuickNoteFilter = {}, offset = 0, pageSize = 50) => {
    const page = { paged: true, offset: String(Math.max(0, offset)), page_size: pageSize };
    return get<QuickNoteListPage>(`/notes${query({ ...filterKeys(filter), ...page })}`);
  },
  get: (id: Id) => get<QuickNote>(`/notes/${id}`),
  create: (note: Partial<QuickNote>, key?: string) => post<QuickNote>("/notes", note, underKey(key)),
  update: (id: Id, patch: Change<QuickNote>) => put<QuickNote>(`/notes/${id}`, patch),
  delete: (id: Id) => remove(`/notes/${id}`),
  pin: (id: Id) => post(`/notes/${id}/pin`),
  restore: (id: Id) => post(`/notes/${id}/restore`),
  permanentDelete: (id: Id) => remove(`/notes/${id}/permanent`),
  emptyTrash: () => remove("/notes/trash/empty"),

  random: (tag?: string) => get<QuickNote | null>(`/notes/random${query({ tag })}`),
  stats: () => get<QuickNoteStats>("/notes/stats"),
  review: (options: { tag?: string; exclude_tag?: string; months?: number; limit?: number } = {}) =>
    get<QuickNoteReview>(
      `/notes/review${query({
        tag: options.tag,
        exclude_tag: options.exclude_tag,
        months: evenFalse(options.months),
        limit: evenFalse(options.limit),
      })}`,
    ),

  related: (id: Id) => get<QuickNote[]>(`/notes/${id}/related`),
  connections: (id: Id) => get<QuickNoteConnections>(`/notes/${id}/connections`),
  connect: (id: Id, targetNoteId: Id) => post(`/notes/${id}/connections`, { target_note_id: targetNoteId }),
  followUp: (id: Id, note: Partial<QuickNote>, key?: string) =>
    post<QuickNote>(`/notes/${id}/follow-ups`, note, underKey(key)),
  history: (id: Id) => get<QuickNoteVersion[]>(`/notes/${id}/history`),
  restoreVersion: (id: Id, versionId: Id) => post<QuickNote>(`/notes/${id}/history/${versionId}/restore`),

  // The status is part of the fallback text: a 413 without a text of the server's own reads
  // "图片上传失败（HTTP 413）".
  async upload(image: File) {
    const response = await postForm("/notes/upload", { image });
    await expectOk(response, `图片上传失败（HTTP ${response.status}）`);
    return readRecord<{ url: string }>(response);
  },
  // `preview` must be set to false by the caller to ask for more than a preview. It is sent as
  // text because a form field holds text or a file. Unlike `upload`, a success that is not JSON
  // rejects here, since `response.json()` parses it strictly.
  async importFlomo(archive: File, preview = true) {
    const response = await postForm("/notes/import/flomo", { archive, preview: String(preview) });
    await expectOk(response, `HTTP ${response.status}`);
    return (await response.json()) as FlomoImportResult;
  },
};
