/*
 * Keeps a user's reading plan and history by year. Stored records hold only the user's own fields;
 * what comes from a linked WeRead book is added each time a record is shown. Every create and
 * change passes through the same check before it is written, and lookups by id are made within one
 * user's records.
 */
import {
  compareYearRecords,
  type ReadingYearRecord,
  weReadFieldsOf,
  type YearRecordForm,
} from "common/reading";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";
import { defineKind } from "../core/kinds";
import { createBooks } from "./books";

type Fields = Pick<ReadingYearRecord, keyof YearRecordForm | "year">;
const YEAR_RECORD = defineKind<Fields & Stored>("reading_year_record");

const DEFAULTS = {
  book_id: null,
  author: "",
  cover: "",
  status: "planned",
  rating: null,
  finished_on: null,
} as const;

export function createYearRecords(backend: Backend) {
  const records = backend.data.collection(YEAR_RECORD);
  const books = createBooks(backend);

  function shown(user: number, record: Fields & Stored): ReadingYearRecord {
    const book = record.book_id === null ? undefined : books.get(user, record.book_id);
    // The book's fields are spread last and win over the record's. A record without a book, or
    // whose book is not found, is shown as stored.
    return { ...record, ...(book && weReadFieldsOf(book)) };
  }

  function checked(user: number, fields: Fields): Fields {
    // The result is dropped: the call is there to refuse a book the user doesn't have.
    if (fields.book_id !== null) books.find(user, fields.book_id);
    // A finishing month is kept only with the status "finished", and an empty one becomes null.
    // Moving a record from finished to reading therefore erases its month.
    return { ...fields, finished_on: (fields.status === "finished" && fields.finished_on) || null };
  }

  // Returns the raw record. A change must start from this and not from the shown form, or the
  // book's fields would be written into storage.
  function find(user: number, id: number) {
    const record = records.get(user, id);
    if (!record) throw notFound("阅读记录不存在或已被删除");
    return record;
  }

  return {
    get(user: number, id: number) {
      const record = records.get(user, id);
      return record && shown(user, record);
    },
    find: (user: number, id: number) => shown(user, find(user, id)),
    list: (user: number, year: number) =>
      records
        .list(user)
        .filter((record) => record.year === year)
        .map((record) => shown(user, record))
        .sort(compareYearRecords),
    // Records in other states add null, which matches no book id.
    plannedBooks: (user: number) =>
      new Set(records.list(user).map(({ status, book_id }) => (status === "planned" ? book_id : null))),
    create: (user: number, fields: Partial<Fields> & Pick<Fields, "year" | "title">) =>
      shown(user, records.insert(user, checked(user, { ...DEFAULTS, ...fields }))),
    change: (user: number, id: number, patch: Partial<Fields>) =>
      shown(user, records.update(user, id, checked(user, { ...find(user, id), ...patch }))),
    remove: (user: number, id: number) => records.remove(user, find(user, id).id),
  };
}
