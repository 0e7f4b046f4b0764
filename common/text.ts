let segmenter: Intl.Segmenter | undefined;

/** The beginning of a text, at most `length` UTF-16 units long. It never ends inside an emoji, a flag or a letter. */
export function cutText(text: string, length: number) {
  if (text.length <= length) return text;
  segmenter ??= new Intl.Segmenter();
  // Whether a sign goes on at the cut shows in the next code point, which has up to two units.
  return text.slice(0, segmenter.segment(text.slice(0, length + 2)).containing(length)?.index);
}

/** For text and for attributes in double quotes. The note dialect's stored HTML keeps its apostrophes. */
export const escapeNoteHtml = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");

/** For text and for attributes in either kind of quotes. */
export const escapeHtml = (text: string) => escapeNoteHtml(text).replaceAll("'", "&#39;");
