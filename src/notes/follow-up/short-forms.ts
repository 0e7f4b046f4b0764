import type { QuickNote } from "common/notes";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";

/** The first line that says something, without the marks of a heading. */
export function noteTitle({ content }: Pick<QuickNote, "content">) {
  const [firstLine = ""] = wordsOf(content).split("\n");
  return cutText(firstLine.replace(/^#+\s*/, ""), 64) || "空记录";
}

export const noteTimestamp = ({ created_at }: Pick<QuickNote, "created_at">) =>
  created_at.replace("T", " ").slice(0, 16);
