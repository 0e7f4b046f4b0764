import { difference } from "common/difference";

/** What becomes of a line's text when it is read and written again. Of two ways to say the same it makes one. */
export type Rewrite = (text: string) => string;

export type KeepText = (source: string, before: string, after: string) => string;

/** In characters: how far the signs of a source may put a place off. */
const FARTHEST = 200;
/** Of the places that may be meant so many are tried. */
const TRIED = 12;

export const lettersOf = (text = "") => text.replace(/[^\p{L}\p{N}]+/gu, "");

/** The places in `source` that may be the one at `place` in `before`, the likely ones first. */
function findPlaces(source: string, before: string, place: number): number[] {
  const fromEnd = source.length - before.length + place;
  // The source may have other signs there, but no other letters.
  const isSame = (at: number, other: number) => source[at] === before[other] || !lettersOf(source[at]);
  const found = new Set<number>();
  for (let shift = 0; shift <= FARTHEST && found.size < TRIED; shift++) {
    for (const at of [place - shift, place + shift, fromEnd - shift, fromEnd + shift]) {
      const isInside = at >= 0 && at <= source.length;
      if (isInside && isSame(at - 1, place - 1) && isSame(at, place)) found.add(at);
    }
  }
  return [...found];
}

/**
 * `source` was written as `before`, which was then changed to `after`. The same change goes into the source, at the
 * nearest place where the whole then reads as `after` does. None when there is no such place.
 */
export function carryOver(
  source: string,
  before: string,
  after: string,
  rewrite: Rewrite,
): string | undefined {
  if (source === before) return after;
  const meaning = rewrite(after);
  if (rewrite(source) === meaning) return source;
  const { start, removed, added } = difference(before, after);
  const starts = findPlaces(source, before, start);
  const ends = removed && findPlaces(source, before, start + removed.length);
  // Signs that the writer adds for the new text may stand around that place already.
  for (const inserted of new Set([added.replace(/^[*~`]+|[*~`]+$/g, ""), added])) {
    for (const from of starts) {
      for (const to of ends || [from]) {
        if (from > to || lettersOf(source.slice(from, to)) !== lettersOf(removed)) continue;
        const changed = source.slice(0, from) + inserted + source.slice(to);
        if (rewrite(changed) === meaning) return changed;
      }
    }
  }
}
