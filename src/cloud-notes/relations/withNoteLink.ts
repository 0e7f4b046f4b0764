import type { CloudNoteOption } from "common/cloud-notes";

/** The text with a link to another note at its end. */
export function withNoteLink(markdown: string, { id, title }: Pick<CloudNoteOption, "id" | "title">) {
  const label = (title || "无标题").replace(/[\]|]/g, " ").trim();
  return `${markdown}${markdown.trim() ? "\n\n" : ""}[[note:${id}|${label}]]`;
}
