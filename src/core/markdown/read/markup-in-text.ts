import { safeNoteUrl } from "../addresses";
import { INLINE_TOKEN, isTimesSign } from "./inline";

const TAGS = {
  boldItalic: ["strong", "em"],
  bold: ["strong"],
  struck: ["s"],
  code: ["code"],
  italic: ["em"],
  label: ["a"],
} as const;

/** Markup that still stands as text in an editor, and what a reader makes of it. */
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
  [...line.matchAll(INLINE_TOKEN)].flatMap(({ 0: { length }, index, groups = {} }) => {
    const kind = (Object.keys(TAGS) as (keyof typeof TAGS)[]).find((name) => groups[name]);
    const href = safeNoteUrl(groups.link ?? "");
    if (!kind || (kind === "label" && !href)) return [];
    const text = groups[kind] ?? "";
    const opening = kind === "label" ? 1 : (length - text.length) / 2;
    return { from: index, opening, closing: length - opening - text.length, text, tags: TAGS[kind], href };
  });

/** The markup that ends with the character just typed. The first star behind "**a" does not end it yet. */
export function completedMarkup(line: string): Markup | undefined {
  if (!/[*~`)]$/.test(line)) return undefined;
  const last = markupIn(line).at(-1);
  if (!last || last.from + last.opening + last.text.length + last.closing !== line.length) return undefined;
  return line[last.from - 1] === line.at(-1) ? undefined : last;
}

/**
 * Whether italics that a single star has just ended are none with this sign behind it. A second star begins something
 * new, as in "*注：价格**含税**", and "房租*3*12" is a product.
 */
export const unmakesItalics = (italics: string, next: string) =>
  next === "*" || isTimesSign(italics.slice(-1), next);
