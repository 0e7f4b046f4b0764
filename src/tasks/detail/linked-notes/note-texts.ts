/*
 * Makes the short texts that stand for notes and picks which notes the link menu offers.
 */
import type { CloudNoteOption } from "common/cloud-notes";
import type { QuickNote } from "common/notes";
import { searchedText } from "common/search";
import { cutText, onOneLine } from "common/text";
import { wordsOf } from "common/typed-markup";

const MOST_CANDIDATES = 12;

export const quickNoteLine = (note: Pick<QuickNote, "content">, length: number) =>
  cutText(onOneLine(wordsOf(note.content)), length) || "无内容随手记";

export const cloudNoteTitle = (note: Pick<CloudNoteOption, "title">) => note.title || "无标题云笔记";

/** Notes that are not linked yet and hold the text. Below them stands what only the server has found. */
export function candidatesFor<Note extends { id: number }>(
  notes: Note[],
  found: Note[],
  linked: { id: number }[],
  search: string,
  textOf: (note: Note) => string,
): Note[] {
  const wanted = search.trim().toLowerCase();
  // Every text includes the empty string, so a blank search keeps all notes.
  const known = notes.filter((note) => searchedText(textOf(note)).includes(wanted));
  const further = found.filter(({ id }) => !known.some((note) => note.id === id));
  // Linked notes are dropped before the cut so that they take up no places. Of 15 hits whose first
  // 5 are linked, 10 are offered, where cutting first would leave 7.
  return [...known, ...further]
    .filter((note) => !linked.some(({ id }) => id === note.id))
    .slice(0, MOST_CANDIDATES);
}
