/*
 * Keeps a user's books, the arrangement of the shelf and the chapters of each book. A book from
 * outside is matched to its record by external_id, so it keeps its local id over repeated syncs.
 * takeShelf brings the records in line with a whole shelf, and link adds a single book from the
 * catalogue. Two flags tell their states apart: source_removed for a book not on the shelf now,
 * is_linked_only for one that never was.
 */
import type { ReadingBook, ReadingChapter, ReadingShelfGroup } from "common/reading";
import type { Backend } from "../core/backend";
import type { Bulky } from "../core/bulky";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";
import { defineBulkyKind, defineKind } from "../core/kinds";
import type { WeReadBook, WeReadShelf } from "../outside/weread";

/**
 * Leaves out local_status, which bookOf works out for each answer.
 */
export interface StoredBook extends Stored, Omit<ReadingBook, "id" | "local_status" | "shelf_group"> {
  /** Linked from the catalogue, and never seen on the shelf. */
  is_linked_only: boolean;
}
const BOOK = defineKind<StoredBook>("reading_book");

interface Arrangement extends Stored {
  groups: ReadingShelfGroup[];
  has_articles: boolean;
}
const ARRANGEMENT = defineKind<Arrangement>("reading_shelf");

/** One under each book. */
interface Contents extends Bulky {
  chapters: ReadingChapter[];
}
export const CONTENTS = defineBulkyKind<Contents>("reading_contents");

/** Whether writing the patch would change anything: a sync writes only what did. */
export const differs = <Known extends object>(known: Known, patch: Partial<Known>) =>
  Object.entries(patch).some(([field, value]) => known[field as keyof Known] !== value);

/**
 * Strips the two fields that are for the server's use only.
 */
export function bookOf(book: StoredBook, isPlanned = false): ReadingBook {
  const { revision: _revision, is_linked_only: _linked, ...shown } = book;
  return { ...shown, local_status: isPlanned ? "planned" : null };
}

export function createBooks({ data }: Backend) {
  const books = data.collection(BOOK);
  const arrangements = data.collection(ARRANGEMENT);
  const byExternalId = (user: number) => new Map(books.list(user).map((book) => [book.external_id, book]));

  // Gives back the record as it was when the patch brings nothing new. Fields are compared by
  // identity, so a fresh array or object in a patch would count as a change.
  function change(user: number, book: StoredBook, patch: Partial<StoredBook>) {
    return differs(book, patch) ? books.update(user, book.id, patch) : book;
  }

  // A book that is not on the shelf starts with both flags set. The counts begin at zero and the
  // sync time at null, as no details have been read yet.
  const add = (user: number, book: WeReadBook, isOnShelf: boolean) =>
    books.insert(user, {
      ...book,
      source_removed: !isOnShelf,
      is_linked_only: !isOnShelf,
      highlight_count: 0,
      thought_count: 0,
      last_detail_sync_at: null,
    });

  return {
    get: books.get,
    byExternalId,
    change,
    // Throws where get gives nothing, for callers that cannot go on without the book.
    find(user: number, id: number) {
      const book = books.get(user, id);
      if (!book) throw notFound("书籍不存在");
      return book;
    },
    list: (user: number, { includeLinked = false } = {}) =>
      books.list(user).filter((book) => includeLinked || !book.is_linked_only),
    // The first is the only one, because takeShelf clears the old ones before it inserts.
    arrangement: (user: number): Arrangement | undefined => arrangements.list(user)[0],
    chapters: (user: number, id: number) => data.bulky(CONTENTS).last(user, id)?.chapters ?? [],

    /** Gives the books that are on the shelf now. Those that have left it stay, marked. */
    takeShelf: (user: number, shelf: WeReadShelf) =>
      data.transaction(() => {
        // Starts with all known books and loses each one met on the shelf, so what remains has
        // left it. With A and B stored and B and C on the shelf, B is updated, C added and A
        // marked.
        const left = byExternalId(user);
        const present = shelf.books.map((book) => {
          const known = left.get(book.external_id);
          left.delete(book.external_id);
          if (!known) return add(user, book, true);
          // Clears both flags, so a book that was only linked, or had left, counts as a shelf book
          // from now on.
          return change(user, known, { ...book, source_removed: false, is_linked_only: false });
        });
        // A linked book has source_removed set already, so nothing is written for it and it stays
        // linked only.
        for (const book of left.values()) change(user, book, { source_removed: true });
        for (const { id } of arrangements.list(user)) arrangements.remove(user, id);
        arrangements.insert(user, { groups: shelf.groups, has_articles: shelf.hasArticles });
        return present;
      }),

    /** The user's own record of a catalogue book: the same one each time. */
    link(user: number, book: WeReadBook) {
      const known = byExternalId(user).get(book.external_id);
      // The patch holds neither flag, so linking a book that is on the shelf does not take it off.
      return known ? change(user, known, book) : add(user, book, false);
    },
  };
}
