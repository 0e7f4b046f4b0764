/*
 * Splits the books of a workspace into the sections of the shelf, narrows a section by search text
 * and status, and words its empty state and progress. shelfSections comes first; the books of one
 * of its sections then go through shownBooks. The functions keep no state and hand on the same
 * book objects.
 */
import { groupBy } from "common/groupBy";
import {
  bookReadingStatus,
  type ReadingBook,
  type ReadingShelfGroup,
  type ReadingWorkspaceState,
} from "common/reading";

/** One filter serves the shelf and the notes; each of them ignores the other's values. */
export type ReadingFilter = "all" | keyof typeof BOOK_FILTERS | "highlight" | "thought";

const BOOK_FILTERS = {
  reading: (book: ReadingBook) => bookReadingStatus(book) === "reading",
  finished: (book: ReadingBook) => bookReadingStatus(book) === "finished",
  history: (book: ReadingBook) => book.source_removed,
  planned: (book: ReadingBook) => book.local_status === "planned",
  audio: (book: ReadingBook) => book.content_type === "audio",
};

interface ShelfSection {
  /** "all", "ungrouped" or the key of a group. */
  key: string;
  name: string;
  books: ReadingBook[];
}

/**
 * Stands in where the workspace brings no groups. Names are trimmed before grouping, and books
 * without one are left out here. The "legacy:" prefix keeps a group that happens to be named "all"
 * apart from the section with that key.
 */
function groupsFromBooks(active: ReadingBook[]): ReadingShelfGroup[] {
  return [...groupBy(active, (book) => book.shelf_group?.trim())].flatMap(([name, members]) =>
    name ? { key: `legacy:${name}`, name, book_ids: members.map((book) => book.external_id) } : [],
  );
}

/** All books, each group, and the rest. A book that has left the shelf belongs to no group. */
export function shelfSections({
  books,
  shelf_groups,
}: Pick<ReadingWorkspaceState, "books" | "shelf_groups">) {
  const active = books.filter((book) => !book.source_removed);
  // An empty list of groups counts as given, so the fallback is used only for null or undefined.
  const groups = (shelf_groups ?? groupsFromBooks(active)).map(({ key, name, book_ids }) => {
    const members = new Set(book_ids);
    // Filtering the books, not walking the ids, keeps the shelf's order and passes over ids that
    // have no active book.
    return { key, name, books: active.filter((book) => members.has(book.external_id)) };
  });
  const grouped = new Set(groups.flatMap((group) => group.books));
  // Taken from all books, not the active ones, so a removed book still turns up here.
  const ungrouped = { key: "ungrouped", name: "未分组", books: books.filter((book) => !grouped.has(book)) };
  return [{ key: "all", name: "全部书籍", books }, ...groups, ungrouped] as [ShelfSection, ...ShelfSection[]];
}

export function shownBooks(books: ReadingBook[], searchText: string, filter: ReadingFilter) {
  const wanted = searchText.toLowerCase();
  // A filter without an entry in the table, such as "all" or "thought", lets every book pass.
  const passes = filter in BOOK_FILTERS ? BOOK_FILTERS[filter as keyof typeof BOOK_FILTERS] : () => true;
  return books.filter((book) => (book.title + book.author).toLowerCase().includes(wanted) && passes(book));
}

export function emptyShelfText({ key, books }: ShelfSection, isNarrowed: boolean, isConnected: boolean) {
  // Comes before the check for narrowing: with no books at all, advice to try other filters would
  // not help.
  if (key === "all" && books.length === 0)
    return `书架还没有数据，点击“${isConnected ? "同步书架" : "连接微信读书"}”开始。`;
  if (isNarrowed) return "当前分组没有符合条件的书籍，试试其他关键词或阅读状态。";
  return key === "ungrouped"
    ? "所有书籍都已分组。"
    : "这个分组还没有书籍。在微信读书中调整后，同步书架即可更新。";
}

export const shelfProgressText = (book: ReadingBook) =>
  bookReadingStatus(book) === "finished" ? "已读完" : `进度 ${book.progress}%`;
