/*
 * Gathers the calls for books, year records and the open library into the single object `reading`.
 * Most differ just in path and time-out: those that wait for an outside service get more time
 * through `OUTSIDE` or `LONG`. Book files go past the JSON helpers, as a download is bytes and an
 * upload is a form, and both check the answer with `expectOk`.
 */
import type {
  CatalogBook,
  ReadingBook,
  ReadingChapter,
  ReadingConnection,
  ReadingItem,
  ReadingYearRecord,
  WeReadCandidate,
  WeReadMatchResult,
} from "common/reading";
import { expectOk, postForm } from "../files";
import { authorizedFetch, readRecord } from "../request";
import { encodedQuery, get, type Id, post, put, query, remove, underKey } from "./calls";

/** Calls that wait for the book service. */
const OUTSIDE = { timeoutMs: 45_000 };
/**
 * For syncs and imports, which may take longer than a search or a link.
 */
const LONG = { timeoutMs: 120_000 };

/**
 * The common stem for one book's download, progress and annotations.
 */
const libraryBook = (bookId: Id) => `/reading/open-library/books/${bookId}`;

const shelf = {
  connection: () => get<ReadingConnection>("/reading/connection"),
  connect: (apiKey: string) => post<ReadingConnection>("/reading/connection", { api_key: apiKey }),
  disconnect: () => remove<ReadingConnection>("/reading/connection"),
  // The body is undefined so that the time-out lands in the third place, where `post` takes its
  // options.
  syncShelf: () => post<{ books: number }>("/reading/sync", undefined, LONG),
  // `includeLinked && 1` sends true as 1, while false and undefined pass through unchanged.
  books: ({ q, status, includeLinked }: { q?: string; status?: string; includeLinked?: boolean } = {}) =>
    get<ReadingBook[]>(`/reading/books${query({ q, status, include_linked: includeLinked && 1 })}`),
  book: (id: Id) => get<ReadingBook & { chapters: ReadingChapter[] }>(`/reading/books/${id}`),
  syncBook: (id: Id) => post(`/reading/books/${id}/sync`),
  chapter: (id: Id) => get(`/reading/chapters/${id}`),
  // `type` is left out when it is missing or empty. URLSearchParams does the escaping, so "a b"
  // becomes `q=a+b`, where the searches built with `encodeURIComponent` send `a%20b`.
  searchItems: (text: string, type?: string) =>
    get<ReadingItem[]>(
      `/reading/items/search?${new URLSearchParams(type ? { q: text, type } : { q: text })}`,
    ),
  updateItemTags: (id: Id, tags: string[]) => put<{ tags: string[] }>(`/reading/items/${id}/tags`, { tags }),

  searchWeRead: (text: string) =>
    get<WeReadCandidate[]>(`/reading/weread/search?q=${encodeURIComponent(text)}`, OUTSIDE),
  matchWeRead: (data: object) => post<WeReadMatchResult>("/reading/weread/match", data, OUTSIDE),
  linkWeRead: (externalId: string) =>
    post<ReadingBook>("/reading/weread/link", { external_id: externalId }, OUTSIDE),
  searchCatalog: (text: string) =>
    get<CatalogBook[]>(`/reading/catalog/search?q=${encodeURIComponent(text)}`),
};

const yearRecords = {
  yearRecords: (year: number) => get<ReadingYearRecord[]>(`/reading/year-records?year=${year}`),
  createYearRecord: (record: object, key?: string) =>
    post<ReadingYearRecord>("/reading/year-records", record, underKey(key)),
  updateYearRecord: (id: Id, patch: object) => put<ReadingYearRecord>(`/reading/year-records/${id}`, patch),
  deleteYearRecordById: (id: Id) => remove(`/reading/year-records/${id}`),
  // Addresses a record by a pair of ids, whereas `updateYearRecord` takes the record's own id.
  // `deleteYearRecord` needs the pair in the same order.
  saveYearRecord: (first: Id, second: Id, record: object) =>
    put<ReadingYearRecord>(`/reading/year-records/${first}/${second}`, record),
  deleteYearRecord: (first: Id, second: Id) => remove(`/reading/year-records/${first}/${second}`),
};

const openLibrary = {
  openLibraryConnection: () => get("/reading/open-library/connection"),
  connectOpenLibrary: (data: object) => post("/reading/open-library/connection", data, { timeoutMs: 30_000 }),
  disconnectOpenLibrary: () => remove("/reading/open-library/connection"),
  syncOpenLibrary: () => post("/reading/open-library/sync", undefined, LONG),
  openLibraryBooks: (text = "") => get(`/reading/open-library/books${encodedQuery("q", text)}`),
  saveOpenLibraryCatalogBook: (book: object) => post("/reading/open-library/catalog-books", book),
  removeOpenLibraryCatalogBook: (id: Id) => remove(`/reading/open-library/catalog-books/${id}`),
  // The check has to come before the body is read, or the bytes of an error answer would be
  // returned as a book. The whole file is held in memory.
  async openLibraryBookFile(bookId: Id, format: string) {
    const response = await authorizedFetch(`${libraryBook(bookId)}/download/${format}`);
    await expectOk(response, "电子书读取失败");
    return new Uint8Array(await response.arrayBuffer());
  },
  saveOpenLibraryProgress: (bookId: Id, progress: number, location: string, elapsedSeconds: number) =>
    put(`${libraryBook(bookId)}/progress`, { progress, location, elapsed_seconds: elapsedSeconds }),
  openLibraryAnnotations: (bookId: Id) => get(`${libraryBook(bookId)}/annotations`),
  createOpenLibraryAnnotation: (bookId: Id, annotation: object) =>
    post(`${libraryBook(bookId)}/annotations`, annotation),
  removeOpenLibraryAnnotation: (bookId: Id, annotationId: Id) =>
    remove(`${libraryBook(bookId)}/annotations/${annotationId}`),
  // `expectOk` hands back the response it was given, so check and reading fit in one expression.
  async uploadOpenLibraryBook(book: File) {
    const response = await postForm("/reading/open-library/upload", { book });
    return readRecord(await expectOk(response, "电子书上传失败"));
  },
  searchPublicDomainBooks: (text: string) =>
    get(`/reading/open-library/public-domain/search?q=${encodeURIComponent(text)}`, { timeoutMs: 60_000 }),
  importPublicDomainBook: (data: object) => post("/reading/open-library/public-domain/import", data, LONG),
};

/**
 * In a spread the later group wins, so a name used in two groups would silently replace the
 * earlier call. This is why the open library has `connectOpenLibrary` beside the shelf's
 * `connect`.
 */
export const reading = { ...shelf, ...yearRecords, ...openLibrary };
