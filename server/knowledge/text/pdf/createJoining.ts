import { CHINESE, ENDS_SENTENCE, LARGER, type Line, type Type } from "./line";
import { CHAPTER } from "./tidy";

/** A line with its place in the document. */
export interface Placed extends Line {
  page: number;
  /** How far to the right it could have gone. */
  margin: number;
  /** How far from the left edge of its column it begins. */
  indent: number;
}

const TOUCHES_CHINESE = new RegExp(`[${CHINESE}]`, "u");
/** What would have had to fit at the end of the line above: a sign or a word with its punctuation. */
const FIRST_WORD = new RegExp(
  `^[（《“‘「『【([]*(?:[^\\s${CHINESE}]+|[${CHINESE}]{1,2})[、。，；：！？）》”’」』】…]*`,
  "u",
);
const LIST_SIGN = /^(?:[•·●■◆▶*–-]\s|\d+[.、)）]\s*\D|[（(][\d一二三四五六七八九十]+[）)]|\[\d+\]\s)/;
/** An option, an address or a name of several parts keeps its hyphens. */
const PARTED_WORD = new RegExp(`(?:^|[\\s${CHINESE}])[^\\p{L}\\p{N}\\s-]*(\\p{L}+)[-\u00ad\u2010]$`, "u");
/** Around the end of a line: an option, a path or an address. */
const PARTED_NAME = /[^\s-]-\n|\S\/\n|\/\S*\n\/|https?:\S*[.:_?&=]\n[a-z\d/]/;
/** A column of fewer characters holds cells or names, whose lines end where they like. */
const NARROWEST = 12;

/** A line of a sentence may also begin with "图 3 所示". */
const CAPTION =
  /^(?:(?:F(?:igure|IGURE|ig\.)|T(?:able|ABLE)|Listing|Algorithm)\s?[\dA-Z][\d.-]*(?:[:：.]\s|\s+\p{Lu})|[图表]\s?\d[\d.-]*(?:[:：]|\s+(?!\s|所示|[给列]出|[显展]示|[中的是为和与及至或、，。]))\S)/u;

/** Rules for which lines were one, and how they become one again. */
export function createJoining(pages: Line[][], { size, leading }: Type) {
  const hyphenated = new Set(pages.flat().flatMap(({ text }) => text.match(/\p{L}+-\p{L}+/gu) ?? []));

  const fallOf = (above: Placed, line: Placed) =>
    line.page === above.page ? above.height - line.height : Number.NEGATIVE_INFINITY;
  /** At the head of another column or page. */
  const isElsewhere = (above: Placed, line: Placed) =>
    line.page !== above.page || (fallOf(above, line) < -size && line.left > above.right);
  const isBelow = (above: Placed, line: Placed, lines = 1) => {
    const fall = fallOf(above, line);
    return fall > 0 && fall < leading * (lines + 0.35) * Math.max(1, line.size / size);
  };
  const isBeside = (above: Placed, line: Placed) => line.left > above.right || line.right < above.left;

  const isNear = (place: number, other: number) => Math.abs(place - other) < size * 0.4;
  const isIndented = (above: Placed, line: Placed) =>
    line.indent > size * 0.4 && !isNear(line.indent, above.indent) && !isNear(line.left, above.left);

  /** It is set in by a few signs, and goes on to the margin. */
  const beginsParagraph = ({ indent, right, margin }: Placed) =>
    indent > size * 0.9 && indent < size * 5 && right > margin - size;

  function isFull(line: Placed, next: Placed) {
    const word = FIRST_WORD.exec(next.text)?.[0] ?? "";
    const width = ((next.right - next.left) * word.length) / next.text.length;
    // Behind the end of a sentence a long word rather begins a paragraph.
    const wanted = ENDS_SENTENCE.test(line.text) ? Math.min(width, size * 4) : width;
    return line.right + wanted + size * 0.3 > line.margin && line.margin - line.left > line.size * NARROWEST;
  }

  return {
    isElsewhere,
    isBelow,

    /** Whether a line belongs to a figure or a table at the head of a page, behind which the sentence above goes on. */
    isInset: (above: Placed, line: Placed) =>
      isElsewhere(above, line) &&
      (CAPTION.test(line.text) || (isIndented(above, line) && !beginsParagraph(line))),

    /** Whether the line above was broken only because it was full. */
    goesOn: (above: Placed, line: Placed) =>
      (isElsewhere(above, line)
        ? !CAPTION.test(line.text) && !isIndented(above, line)
        : isBelow(above, line) && !isBeside(above, line)) &&
      isFull(above, line) &&
      Math.max(above.size, line.size) < Math.min(above.size, line.size) * LARGER &&
      !(line.left > above.left + above.size && ENDS_SENTENCE.test(above.text)) &&
      !(above.text.includes("\t") && line.text.includes("\t")) &&
      !CHAPTER.test(line.text) &&
      !LIST_SIGN.test(line.text),

    /** A word that was parted loses its hyphen, unless the document has it inside a line too. */
    join(before: string, after: string) {
      // A paragraph may be long.
      const last = before.slice(-200);
      const start = PARTED_WORD.exec(last)?.[1];
      const end = /^\p{Ll}+/u.exec(after)?.[0];
      if (start && end && !hyphenated.has(`${start}-${end}`)) return before.slice(0, -1) + after;
      const isOneWord =
        PARTED_NAME.test(`${last}\n${after}`) || TOUCHES_CHINESE.test(`${last.at(-1)}${after[0]}`);
      return before + (isOneWord ? "" : " ") + after;
    },
  };
}
