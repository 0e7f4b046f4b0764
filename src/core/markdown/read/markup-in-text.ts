import { safeNoteUrl } from "../addresses";
import { isTimesSign, tokensWith } from "./inline";

/**
 * A single star and two tildes are text more often than markup: "苹果*2，梨*3", "支持 *.jpg、*.png", "谢谢~~明天见~~". So
 * they format only words that stand apart, between white space or punctuation.
 */
const apart = (sign: string, words: string) =>
  String.raw`(?<![^\s\p{Ps}\p{Pi}，。、；：！？…—,;:!?])${sign}${words}(?<![\s,，、])${sign}(?![^\s\p{P}]|[*~])`;

const TOKEN_IN_TEXT = tokensWith(
  apart("~~", String.raw`(?<struck>[^~\s\p{Pe}\p{Pf}.,，、][^~]*)`),
  // Faces begin with a sign: "(*^_^*)".
  apart(String.raw`\*`, String.raw`(?<italic>[\p{L}\p{N}\p{Ps}\p{Pi}"~\x60][^*]*)`),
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
  [...line.matchAll(TOKEN_IN_TEXT)].flatMap(({ 0: { length }, index, groups = {} }) => {
    const kind = (Object.keys(TAGS) as (keyof typeof TAGS)[]).find((name) => groups[name]);
    const href = safeNoteUrl(groups.link ?? "");
    if (!kind || (kind === "label" && !href)) return [];
    const text = groups[kind] ?? "";
    const opening = kind === "label" ? 1 : (length - text.length) / 2;
    return { from: index, opening, closing: length - opening - text.length, text, tags: TAGS[kind], href };
  });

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
 * new, as in "*注：价格**含税**", and "房租*3*12" is a product.
 */
export const unmakesItalics = (italics: string, next: string) =>
  next === "*" || isTimesSign(italics.slice(-1), next);
