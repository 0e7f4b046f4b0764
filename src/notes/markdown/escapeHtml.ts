import { escapeNoteHtml } from "@/core/markdown";

/** Makes text safe in element content and in attribute values of either quote. */
export const escapeHtml = (text: string) => escapeNoteHtml(text).replaceAll("'", "&#39;");
