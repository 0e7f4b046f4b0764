/*
 * Opens a user's reading to the agent: books as resources it can search and open, and two tools
 * that only read, one for notes and one for the year's plan. A row from the notes tool carries its
 * book's id under the type reading_book, so the agent can go on from a note to the whole book. The
 * stores are called with the user from the context, never with one from the tool's input.
 */
import { z } from "zod";
import { AGENT_RESOURCES, matching, type Resource, toolRow } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createBooks, type StoredBook } from "./books";
import { exportBook } from "./exportBook";
import { createItems } from "./items";
import { createYearRecords } from "./year-records";

const resourceOf = (backend: Backend, user: number, book: StoredBook): Resource => ({
  id: book.id,
  label: book.title,
  url: `/reading?book=${book.id}`,
  // A function, so that a search with many hits does not export each book; the export runs when
  // the text is asked for.
  text: () => `阅读进度 ${book.progress}%\n\n${exportBook(backend, user, book.id).content}`,
  // A highlight is the words of the book's author.
  isForeign: true,
});

export const READING_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "reading_book",
    kind: "书籍",
    search(backend, user, query) {
      const shelf = createBooks(backend).list(user).reverse();
      const named = matching(shelf, query, ({ title, author }) => [title, author]);
      // A blank query skips the notes and leaves the choice to the match on title and author.
      // Otherwise one page of at most 200 notes is looked through, so a book quoted only beyond it
      // is not found this way.
      const quoted = query.trim() ? createItems(backend).page(user, { q: query, limit: 200 }).items : [];
      const quotedBooks = new Set(quoted.map(({ book_id }) => book_id));
      // Named books come first, then quoted ones. A Set tells objects apart by identity, so both
      // halves must draw on the one shelf array; a second call to list could let a book in twice.
      const found = new Set([...named, ...shelf.filter(({ id }) => quotedBooks.has(id))]);
      return [...found].map((book) => resourceOf(backend, user, book));
    },
    find(backend, user, id) {
      const book = createBooks(backend).get(user, id);
      // Hides books that were only linked, as the search does through the default of list.
      return book && !book.is_linked_only ? resourceOf(backend, user, book) : undefined;
    },
  }),
  toolRow({
    name: "search_reading_notes",
    label: "查找划线与想法",
    description:
      "在已同步的读书划线、想法和它们的标签里查找一段文字，最新的在前。每一行的 id 是所属书籍的 id。",
    input: z.object({
      query: z.string().max(200).default("").describe("要找的文字；留空则给出最新的"),
      book_id: z.int().optional().describe("只在这本书里找"),
    }),
    risk: "read",
    prepare: ({ backend, user }, { query, book_id }) => ({
      target: query || "最新的划线与想法",
      // The words go under the item's own type, so a row has either a highlight or a thought
      // field. An empty abstract is left out as undefined.
      run() {
        const { items, next_cursor } = createItems(backend).page(user, { q: query, book_id });
        return {
          summary: `找到 ${items.length} 条划线与想法${next_cursor ? "，还有更早的未列出" : ""}`,
          rows: items.map((item) => ({
            type: "reading_book",
            id: item.book_id,
            title: item.book_title,
            isForeign: true,
            chapter: item.chapter_title,
            [item.item_type]: item.content,
            passage: item.abstract || undefined,
            tags: item.tags,
            url: `/reading?item=${item.id}`,
          })),
        };
      },
    }),
  }),
  toolRow({
    name: "list_reading_plan",
    label: "查看年度阅读计划",
    description: "列出某一年的阅读记录：待读（planned）、在读（reading）、已读（finished）、评分和读完月份。",
    input: z.object({ year: z.int().min(2000).max(2100) }),
    risk: "read",
    prepare: ({ backend, user }, { year }) => ({
      target: `${year} 年`,
      // Skipped records are dropped before counting, so the summary agrees with the rows.
      run() {
        const rows = createYearRecords(backend)
          .list(user, year)
          .filter(({ status }) => status !== "skipped")
          .map(({ id, title, author, status, rating, finished_on }) => {
            const url = `/reading/year?year=${year}&record=${id}`;
            return { id, title, author, status, rating, finished_on, url };
          });
        return { summary: `${year} 年有 ${rows.length} 条阅读记录`, rows };
      },
    }),
  }),
];
