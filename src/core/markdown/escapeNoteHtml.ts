/**
 * Escapes the ampersand first, so entities added later stay whole.
 */
export const escapeNoteHtml = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");
