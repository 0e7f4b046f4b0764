import type { Block } from "./blocks";
import type { Placed } from "./createJoining";
import { LARGER, type Type } from "./line";

/** A sentence that ends and another one behind it. */
const PROSE = /[。；]\p{Script=Han}/u;
const NOTE_SIGN = /^[\d⁰¹²³⁴-⁹①-⑳*∗†‡]/;
/** The beginning of a footnote, and not of a numbered line. */
const NOTE = /^\d{1,2}\s?(?:https?:|\p{Lu}\p{Ll}|\p{Script=Han})/u;

/** What a listing quotes in Chinese is in another type, but between two of its lines and as far from each. */
export function isQuoted(above: Placed, line: Placed, [next, afterNext]: Placed[]) {
  const gap = above.height - line.height;
  const isNear = (upper: Placed, lower: Placed | undefined) =>
    upper.page === lower?.page && Math.abs(upper.height - lower.height - gap) < 0.5;
  return (
    gap < line.size * 1.6 &&
    isNear(above, line) &&
    isNear(line, next) &&
    Math.max(line.size, above.size) < Math.min(line.size, above.size) * LARGER &&
    !PROSE.test(line.text) &&
    (next?.isCode || (next !== undefined && afterNext?.isCode === true && isNear(next, afterNext)))
  );
}

/** Whether a line is a footnote right below a listing. */
export const isNoteBelow = (above: Placed, line: Placed) => line.size < above.size && NOTE.test(line.text);

/** The block that a line of code follows: a listing goes on behind the footnotes of the last page. */
export function listingBefore(line: Placed, blocks: Block[], type: Type) {
  const isNote = ({ kind, lines: [first] }: Block) =>
    kind === "text" &&
    first !== undefined &&
    first.page !== line.page &&
    first.size * LARGER < type.size &&
    NOTE_SIGN.test(first.text);
  const last = blocks.findLast((block) => !isNote(block));
  return last?.kind === "code" ? last : undefined;
}
