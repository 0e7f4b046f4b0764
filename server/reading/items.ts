/*
 * Stores highlights and thoughts under their books and gives them out by page, search or book.
 * Fetched data comes in through takeDetail, which in one transaction merges the notes, replaces
 * the chapter list and updates the book's counts. Notes that have left WeRead are marked, not
 * deleted, so they still show and still count.
 */
import { groupBy } from "common/groupBy";
import type { ReadingItem, ReadingItemPage } from "common/reading";
import { typedTag } from "common/tag-paths";
import type { Backend } from "../core/backend";
import type { Bulky } from "../core/bulky";
import { notFound } from "../core/http";
import { defineBulkyKind } from "../core/kinds";
import type { WeReadDetail, WeReadNote } from "../outside/weread";
import { CONTENTS, createBooks, differs, type StoredBook } from "./books";

/** Stands under its book. */
export interface StoredItem extends Bulky, WeReadNote {
  chapter_title: string;
  source_removed: boolean;
  tags: string[];
}
/**
 * Tags belong to the searched text, so one query finds an item by its words or by its tags.
 */
const ITEM = defineBulkyKind<StoredItem>("reading_item", {
  searchText: ({ content, abstract, tags }) => [content, abstract, ...tags].join("\n"),
});

const PAGE_SIZE = 30;

/**
 * The next_cursor of one page goes into before to get the next.
 */
interface ItemQuery {
  q?: string;
  book_id?: number;
  type?: ReadingItem["item_type"];
  before?: number;
  limit?: number;
}

/**
 * An item counts as removed when either it or its whole book has left WeRead.
 */
const itemOf = (item: StoredItem, book: StoredBook): ReadingItem => ({
  id: item.id,
  book_id: book.id,
  item_type: item.item_type,
  content: item.content,
  abstract: item.abstract,
  book_title: book.title,
  chapter_title: item.chapter_title,
  is_secret: book.is_secret,
  source_removed: item.source_removed || book.source_removed ? 1 : 0,
  tags: item.tags,
});

/**
 * The default serves chapters without notes, for which the grouping gives undefined. Five notes
 * with two thoughts give 3 highlights and 2 thoughts.
 */
function countsOf(notes: readonly WeReadNote[] = []) {
  const thoughts = notes.filter(({ item_type }) => item_type === "thought").length;
  return { highlight_count: notes.length - thoughts, thought_count: thoughts };
}

export function createItems(backend: Backend) {
  const { data, clock } = backend;
  const items = data.bulky(ITEM);
  const contents = data.bulky(CONTENTS);
  const books = createBooks(backend);

  /** Notes are matched by their outside id: the user's tags stay, and so does what has left WeRead. */
  function takeNotes(user: number, book: StoredBook, { notes, chapters }: WeReadDetail) {
    const titles = new Map(chapters.map(({ external_uid, title }) => [external_uid, title]));
    // Starts with all stored items of the book; each note that is matched is taken out, so what
    // remains at the end has left WeRead.
    const left = new Map(items.page(user, book.id).map((item) => [item.external_id, item]));
    const change = (item: StoredItem, patch: Partial<StoredItem>) =>
      differs(item, patch) ? items.update(user, item.id, patch) : item;
    const present = notes.map((note) => {
      // Setting source_removed to false brings back a note that had left and returned. Tags are
      // not among these fields, so an update does not touch them.
      const fields = { ...note, chapter_title: titles.get(note.chapter_uid) ?? "", source_removed: false };
      const known = left.get(note.external_id);
      left.delete(note.external_id);
      return known ? change(known, fields) : items.append(user, book.id, { ...fields, tags: [] });
    });
    return [...present, ...[...left.values()].map((item) => change(item, { source_removed: true }))];
  }

  return {
    /** In the order in which they were made. */
    ofBook: (user: number, book: number) => items.page(user, book),

    page(user: number, { q = "", book_id, type, before, limit = PAGE_SIZE }: ItemQuery): ReadingItemPage {
      // The sign is cut only when something follows it: "#map" searches for "map", while a lone
      // "#" stays. One item more than the limit is asked for, to learn whether another page
      // exists.
      const found = items.find(user, {
        // Tags are shown with this sign, so people type it.
        text: q.trim().replace(/^#(?=.)/, ""),
        parent: book_id,
        having: type && ["item_type", type],
        belowId: before,
        limit: limit + 1,
      });
      const shown = found.slice(0, limit).map((item) => itemOf(item, books.find(user, item.parent)));
      // With a limit of 30 and 31 found, the cursor is the id of the 30th, and the next page
      // begins below it.
      return { items: shown, next_cursor: found.length > limit ? (shown.at(-1)?.id ?? null) : null };
    },

    setTags(user: number, id: number, typed: string[]) {
      // The lookup is by user, so another user's item is answered as missing.
      if (!items.get(user, id)) throw notFound("划线或想法不存在");
      // Empty tags go before the duplicates do: " 复盘", "", "#复盘", "#", "Map" leave "复盘" and "Map".
      const tags = [...new Set(typed.map(typedTag).filter(Boolean))];
      return data.transaction(() => items.update(user, id, { tags }).tags);
    },

    takeDetail: (user: number, book: StoredBook, detail: WeReadDetail) =>
      data.transaction(() => {
        // Comes first, because the counts of the chapters and of the book are taken from the
        // merged notes.
        const all = takeNotes(user, book, detail);
        const byChapter = groupBy(all, ({ chapter_uid }) => chapter_uid);
        const chapters = detail.chapters.map((chapter, index) => ({
          id: index + 1,
          ...chapter,
          ...countsOf(byChapter.get(chapter.external_uid)),
        }));
        // The chapter list is replaced as a whole, so a chapter that is gone leaves nothing
        // behind.
        contents.removeAll(user, book.id);
        contents.append(user, book.id, { chapters });
        const last_detail_sync_at = clock.now().toISOString();
        // The counts stand after the fetched book's fields and so win over them; they include
        // items marked as removed.
        books.change(user, book, { ...detail.book, ...countsOf(all), last_detail_sync_at });
      }),
  };
}
