let segmenter: Intl.Segmenter | undefined;
/** Of ASCII, Chinese characters and their commonest marks, no two make one sign. */
const TWO_SIGNS = /^[ -~\u4e00-\u9fff，。、：；！？]{2}$/;

/** The beginning of a text, at most `length` UTF-16 units long. It never ends inside an emoji, a flag or a letter. */
export function cutText(text: string, length: number) {
  if (text.length <= length) return text;
  if (TWO_SIGNS.test(text.slice(length - 1, length + 1))) return text.slice(0, length);
  segmenter ??= new Intl.Segmenter();
  // Whether a sign goes on at the cut shows in the next code point, which has up to two units.
  return text.slice(0, segmenter.segment(text.slice(0, length + 2)).containing(length)?.index);
}

/** For text and for attributes in double quotes. The note dialect's stored HTML keeps its apostrophes. */
export const escapeNoteHtml = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");

/** For text and for attributes in either kind of quotes. */
export const escapeHtml = (text: string) => escapeNoteHtml(text).replaceAll("'", "&#39;");

/** Every run of blanks and line breaks as one space, and none at the ends. */
export const onOneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** Markdown without the backslashes that keep its signs from being markup: 苹果\*2 is 苹果*2. */
export const withoutEscapes = (markdown: string) => markdown.replace(/\\([!-/:-@[-`{-~])/g, "$1");

/** A pattern that finds just this text. */
export const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** The dot is the first that can be it: with a choice, the pattern would begin anew at each of a long row. */
export const isEmail = (text: string) => /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(text);
