import type { QuickNote } from "common/notes";
import { uploadedFileUrl } from "../markdown/image-addresses";
import { NOTE_LINK } from "../markdown/note-link";
import { noteAddress, wholeAddress } from "./addresses";

/** Links that only the application understands become such as every Markdown reader follows. */
const withWholeLinks = (text: string) =>
  text
    .replace(
      /\]\(\/(?:uploads|api\/notes\/images)\/([\w.-]+)\)/g,
      (_, fileName) => `](${wholeAddress(uploadedFileUrl(fileName))})`,
    )
    .replace(NOTE_LINK, (_, id, label) => `[${label ?? `笔记 #${id}`}](${noteAddress(id)})`);

export const notesAsMarkdown = (notes: QuickNote[]) =>
  notes
    .map(
      ({ id, created_at, updated_at, content }) =>
        `<!-- note:${id} created:${created_at} updated:${updated_at} -->\n\n${withWholeLinks(content.trim())}`,
    )
    .join("\n\n---\n\n");
