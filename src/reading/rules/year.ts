/*
 * Holds the rules of the year plan: turning a stored record into form values and back to a status,
 * wording progress and months, and finding shelf books to add. The functions are pure. Both
 * searches leave out books that have left the shelf and ignore case.
 */
import {
  bookReadingStatus,
  type ReadingBook,
  type ReadingYearRecord,
  type YearRecordForm,
  type YearRecordStatus,
} from "common/reading";

/** A record that the plan shows. */
export type ShownRecord = ReadingYearRecord & { status: YearRecordStatus };

/**
 * Being a type guard, it also narrows the record to the type that formOf asks for.
 */
export const isShownRecord = (record: ReadingYearRecord): record is ShownRecord =>
  record.status !== "skipped";

export const YEAR_RECORD_STATUS_LABELS = { planned: "待读", reading: "在读", finished: "已读" };
export const LONG_STATUS_LABELS = { finished: "已读完", planned: "计划待读", reading: "正在读" };

export const EMPTY_YEAR_RECORD: YearRecordForm = {
  book_id: null,
  title: "",
  author: "",
  cover: "",
  status: "planned",
  rating: null,
  finished_on: "",
};

/**
 * The form holds empty strings where the record may hold null. The date is cut to year and month,
 * so "2024-05-01" becomes "2024-05".
 */
export const formOf = (record: ShownRecord): YearRecordForm => ({
  book_id: record.book_id,
  title: record.title,
  author: record.author ?? "",
  cover: record.cover ?? "",
  status: record.status,
  rating: record.rating,
  finished_on: record.finished_on?.slice(0, 7) ?? "",
});

/** Only what is finished has a month. */
export const withStatus = (
  { finished_on }: Pick<YearRecordForm, "finished_on">,
  status: YearRecordStatus,
) => ({
  status,
  finished_on: status === "finished" ? finished_on : null,
});

export const weReadProgressText = (book: Pick<ReadingBook, "progress" | "finish_reading">, before = "") =>
  ({ finished: "已读完", reading: `${before}${book.progress}%`, planned: "未开始" })[bookReadingStatus(book)];

export function formatFinishedMonth(month: string) {
  // Number drops the leading zero: "2024-05" gives "2024年5月". An empty month has no second part,
  // which is why the next line checks for it.
  const [year, number] = month.split("-").map(Number);
  return month ? `${year}年${number}月` : "";
}

const lowerCase = (text: string) => text.toLocaleLowerCase("zh-CN");

export function pickableBooks(books: ReadingBook[], searchText: string) {
  const wanted = lowerCase(searchText.trim());
  // An empty search matches every book. Title and author are joined by a space, so a search can
  // run from one into the other.
  return books.filter(
    (book) => !book.source_removed && lowerCase(`${book.title} ${book.author}`).includes(wanted),
  );
}

export function shelfSuggestions(books: ReadingBook[], query: string) {
  const wanted = lowerCase(query.trim());
  // Each field is tested alone, so unlike in pickableBooks a match cannot span title and author.
  const fits = ({ title, author }: ReadingBook) =>
    [title, author].some((text) => lowerCase(text).includes(wanted));
  return books.filter((book) => !book.source_removed && fits(book)).slice(0, 6);
}

/**
 * Spaces at either end do not count: " a " has a length of one and is too short.
 */
export const isLongEnough = (query: string) => query.trim().length >= 2;
