import type { QuickNote } from "common/notes";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import { NOTE_LINK } from "../markdown/links";

const noteLinkIds = (text: string) => [...text.matchAll(NOTE_LINK)].map(([, id]) => Number(id));

/** What pasted into another note links to this one. */
export function linkToNote({ id, content }: Pick<QuickNote, "id" | "content">) {
  const [firstLine = ""] = wordsOf(content).split("\n");
  return `[[note:${id}|${cutText(firstLine, 32).replace(/[\]|]/g, " ") || "笔记"}]]`;
}

/** The loaded notes that a text links to, in the order of its links. */
export const linkedFrom = (text: string, notes: QuickNote[]) =>
  [...new Set(noteLinkIds(text))].flatMap((wanted) => notes.find(({ id }) => id === wanted) ?? []);

export const linkingTo = (noteId: number, notes: QuickNote[]) =>
  notes.filter(({ id, content }) => id !== noteId && noteLinkIds(content).includes(noteId));
