/** The user's WeRead shelf as the server has synchronised it, and the annual reading plan. */

import type { StandIn } from "./stand-ins";

export interface ReadingConnection extends StandIn {
  connected: boolean;
  /** "error" is connected, with a last sync that did not finish; "expired" wants a new code. */
  status: "disconnected" | "connected" | "expired" | "error";
  /** "2025-03-01 10:00" at UTC+08:00, to be shown as it is; in the workspace an ISO time. */
  last_sync_at: string | null;
  last_error: string | null;
}

export interface ReadingBook {
  id: number;
  external_id: string;
  title: string;
  author: string;
  cover: string;
  /** 0 to 100. */
  progress: number;
  finish_reading: boolean;
  content_type: "ebook" | "audio";
  deep_link: string;
  reader_link: string;
  /** It is not on the WeRead shelf: it has left, or was only linked from the catalogue. */
  source_removed: boolean;
  is_secret: boolean;
  /** Read only where the workspace has no `shelf_groups`. */
  shelf_group?: string;
  local_status: "planned" | null;
  highlight_count: number;
  thought_count: number;
  last_detail_sync_at: string | null;
}

export interface ReadingShelfGroup {
  key: string;
  name: string;
  /** The `external_id` of each of its books. */
  book_ids: string[];
}

export interface ReadingChapter {
  id: number;
  external_uid: string;
  title: string;
  /** 1 is the top. */
  level: number;
  highlight_count: number;
  thought_count: number;
}

export interface ReadingItem {
  id: number;
  book_id: number;
  item_type: "highlight" | "thought";
  content: string;
  /** The passage that a thought refers to. */
  abstract: string;
  book_title: string;
  chapter_title: string;
  is_secret: boolean;
  source_removed: 0 | 1;
  tags: string[];
}

export interface ReadingItemPage {
  items: ReadingItem[];
  /** The `before` of the next page. */
  next_cursor: number | null;
}

export interface ReadingSyncJob {
  id: number;
  status: "queued" | "running" | "paused" | "partial" | "failed" | "completed";
  /** Counted in books. */
  total: number;
  completed: number;
  errors: { title: string }[];
  last_error: string;
}

export interface ReadingSyncRequest {
  book_id?: number;
  resume?: boolean;
}

export interface ReadingWorkspaceState {
  connection: ReadingConnection;
  books: ReadingBook[];
  sync: ReadingSyncJob | null;
  shelf_groups?: ReadingShelfGroup[];
  /** Present when the user collects articles in WeRead. */
  article_collection?: object;
}

export interface ReadingBookExport {
  title: string;
  /** Markdown. */
  content: string;
}

export type ReadingOfficialKind = "stats" | "popular" | "heat" | "reviews" | "discussion" | "single";
export type ReadingStatsMode = "weekly" | "monthly" | "annually" | "overall";

export type YearRecordStatus = "planned" | "reading" | "finished";

export interface YearRecordForm {
  book_id: number | null;
  title: string;
  author: string;
  cover: string;
  status: YearRecordStatus;
  rating: number | null;
  /** "2024-03". */
  finished_on: string | null;
}

export const YEAR_RECORD_LIMITS = { title: 200, author: 120 };

export interface ReadingYearRecord extends Omit<YearRecordForm, "status"> {
  id: number;
  revision: number;
  year: number;
  status: YearRecordStatus | "skipped";
  weread_progress?: number;
  weread_finish_reading?: 0 | 1;
  weread_on_shelf?: 0 | 1;
  weread_external_id?: string;
  weread_content_type?: string;
  weread_deep_link?: string;
}

export interface WeReadCandidate {
  external_id: string;
  title: string;
  author: string;
  cover: string;
  on_shelf: boolean;
  /** 0 to 100; 0 when unrated. */
  rating: number;
  soldout: boolean;
  local_book_id: number | null;
}

export interface WeReadMatchResult {
  match: ReadingBook | null;
  source: "shelf" | "catalog";
  candidates: WeReadCandidate[];
}

export interface CatalogBook {
  id: string;
  title: string;
  author: string;
  cover: string;
  publisher: string;
  published_date: string;
}

/** The stand-in's codes begin with it. */
export const WEREAD_CODE_PREFIX = "demo";

const WEREAD_OFFSET_MS = 8 * 3_600_000;

/** WeRead counts its days at UTC+08:00. The UTC fields of the result show that clock. */
export const onWeReadClock = (milliseconds: number) => new Date(milliseconds + WEREAD_OFFSET_MS);

/** Seconds since the epoch at which a day begins on that clock; the month counts from 0 and may overflow. */
export const weReadMidnight = (year: number, month: number, day: number) =>
  (Date.UTC(year, month, day) - WEREAD_OFFSET_MS) / 1000;

export const isSyncing = (job: Pick<ReadingSyncJob, "status"> | null | undefined) =>
  job?.status === "queued" || job?.status === "running";

/** Such a job goes on only when the user asks for it. */
export const isResumable = (job: Pick<ReadingSyncJob, "status"> | null | undefined) =>
  job?.status === "paused" || job?.status === "partial" || job?.status === "failed";

export function bookReadingStatus(book: Pick<ReadingBook, "progress" | "finish_reading">): YearRecordStatus {
  if (book.finish_reading || book.progress >= 100) return "finished";
  return book.progress > 0 ? "reading" : "planned";
}

/** Finished months first, the latest on top; then the newest record. */
export function compareYearRecords(first: ReadingYearRecord, second: ReadingYearRecord) {
  const [one, other] = [first.finished_on ?? "", second.finished_on ?? ""];
  if (one === other) return second.id - first.id;
  return one < other ? 1 : -1;
}

/** The display fields that a record takes from its linked book. */
export const weReadFieldsOf = (book: Omit<ReadingBook, "local_status">) =>
  ({
    weread_progress: book.progress,
    weread_finish_reading: book.finish_reading ? 1 : 0,
    weread_on_shelf: book.source_removed ? 0 : 1,
    weread_external_id: book.external_id,
    weread_content_type: book.content_type,
    weread_deep_link: book.deep_link,
  }) satisfies Partial<ReadingYearRecord>;

export const isAtOrBelow = (hostname: string, host: string) =>
  hostname === host || hostname.endsWith(`.${host}`);

/** Covers from these hosts are fetched by the server, and from no others. */
const COVER_HOSTS = [
  "doubanio.com",
  "google.com",
  "googleusercontent.com",
  "openlibrary.org",
  "gutenberg.org",
];

export const isCoverHost = (hostname: string) => COVER_HOSTS.some((host) => isAtOrBelow(hostname, host));

export const COVER_PATH = "/api/reading/catalog/cover";
