/*
 * Turns one stored book into a Markdown text with a title, a line of facts and a section per
 * chapter. Items are grouped by chapter, put in the order of the book's chapter list and written
 * as paragraphs. Empty paragraphs are dropped only at the end, so the helpers may return empty
 * strings.
 */
import { groupBy } from "common/groupBy";
import type { ReadingBookExport } from "common/reading";
import type { Backend } from "../core/backend";
import { createBooks } from "./books";
import { createItems, type StoredItem } from "./items";

/**
 * With the m flag each line gets its own mark, so "a\nb" becomes "> a\n> b" and stays one
 * quotation.
 */
const quoted = (text: string) => text.replace(/^/gm, "> ");

function paragraphsOf({ item_type, content, abstract, tags, source_removed }: StoredItem) {
  const words =
    item_type === "thought" ? [abstract && quoted(abstract), `想法：${content}`] : [quoted(content)];
  return [...words, tags.map((tag) => `#${tag}`).join(" "), source_removed ? "（来源已移除）" : ""];
}

/** A book's highlights and thoughts as Markdown, chapter by chapter. */
export function exportBook(backend: Backend, user: number, id: number): ReadingBookExport {
  const books = createBooks(backend);
  const { title, author, highlight_count, thought_count } = books.find(user, id);
  const order = books.chapters(user, id).map(({ external_uid }) => external_uid);
  // Chapters missing from the list share the place after the last one: with three listed, they get
  // 3.
  const placeOf = (uid: string) => (order.includes(uid) ? order.indexOf(uid) : order.length);
  const chapters = [...groupBy(createItems(backend).ofBook(user, id), ({ chapter_uid }) => chapter_uid)]
    .sort(([one], [other]) => placeOf(one) - placeOf(other))
    .flatMap(([, items]) => [`## ${items[0]?.chapter_title || "未归类"}`, ...items.flatMap(paragraphsOf)]);
  const facts = [author, `${highlight_count} 条划线`, `${thought_count} 条想法`].filter(Boolean).join(" · ");
  return { title, content: `${[`# ${title}`, facts, ...chapters].filter(Boolean).join("\n\n")}\n` };
}
