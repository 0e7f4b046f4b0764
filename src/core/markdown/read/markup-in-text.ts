import { IN_COPIED, IN_STORED, replaceMarkup, type Sign } from "common/typed-markup";
import { safeNoteUrl } from "../addresses";
import { hideSign, showSigns } from "../escapes";
import { INLINE_TOKEN, isTimesSign } from "./inline";

const asItStands = (sign: Sign, words: string) => sign + words + sign;
const hideAll = (text: string) => text.replace(/[*~]/g, hideSign);
/** Signs behind a backslash are the reader's business, and addresses are none. */
const hideLoose = (text: string) =>
  text.replace(/\\[*~]|\]\([^()]*\)|[*~]/g, (found) => (found.length > 1 ? found : hideSign(found)));

/** A stored or copied Markdown with the signs hidden that are text. It is as long as before. */
export const hideText = (markdown: string, isCopied = false) =>
  markdown.replace(
    /^([ \t]*\*[ \t])?(.*)$/gm,
    (_, bullet: string | undefined, line: string) =>
      (bullet ?? "") + replaceMarkup(line, asItStands, hideLoose, isCopied ? IN_COPIED : IN_STORED),
  );

const TAGS = {
  boldItalic: ["strong", "em"],
  bold: ["strong"],
  struck: ["s"],
  code: ["code"],
  italic: ["em"],
  label: ["a"],
} as const;

/** Markup that still stands as text in an editor. */
export interface Markup {
  /** Where it begins in its line. */
  from: number;
  /** How many characters stand before its text, and behind it. */
  opening: number;
  closing: number;
  text: string;
  tags: readonly (typeof TAGS)[keyof typeof TAGS][number][];
  /** Of a link. */
  href: string;
}

export const markupIn = (line: string): Markup[] =>
  [...replaceMarkup(line, asItStands, hideAll, IN_COPIED).matchAll(INLINE_TOKEN)].flatMap(
    ({ 0: { length }, index, groups = {} }) => {
      const kind = (Object.keys(TAGS) as (keyof typeof TAGS)[]).find((name) => groups[name]);
      const href = safeNoteUrl(showSigns(groups.link ?? ""));
      if (!kind || (kind === "label" && !href)) return [];
      const text = showSigns(groups[kind] ?? "");
      const opening = kind === "label" ? 1 : (length - text.length) / 2;
      return { from: index, opening, closing: length - opening - text.length, text, tags: TAGS[kind], href };
    },
  );

/** The markup that ends with the character just typed, at `caret`. The first star behind "**a" does not end it yet. */
export function completedMarkup(line: string, caret: number): Markup | undefined {
  const sign = line[caret - 1] ?? "";
  if (!/[*~`)]/.test(sign)) return undefined;
  // What stands behind the next character has no say in it.
  return markupIn(line.slice(0, caret + 1)).find(
    ({ from, opening, text, closing }) =>
      from + opening + text.length + closing === caret && line[from - 1] !== sign,
  );
}

/**
 * Whether italics that a single star has just ended are none with this sign behind it. A second star begins something
 * new, as in "*注：价格**含税**", and "房租 *3*12" and "奶 *2，蛋*10" are products.
 */
export const unmakesItalics = (italics: string, next: string) =>
  /[*\d]/.test(next) || isTimesSign(italics.slice(-1), next);
