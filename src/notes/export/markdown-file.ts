/*
 * Joins the trimmed notes with rules between them, each under a comment with its id and times.
 */
import type { QuickNote } from "common/notes";

export const notesAsMarkdown = (notes: QuickNote[]) =>
  notes
    .map(
      ({ id, created_at, updated_at, content }) =>
        `<!-- note:${id} created:${created_at} updated:${updated_at} -->\n\n${content.trim()}`,
    )
    .join("\n\n---\n\n");
