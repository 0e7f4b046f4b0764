import { sharedEnds } from "common/difference";
import { findOrigins } from "./findOrigins";

export interface PlacedLine {
  text: string;
  /** Its place in the whole. */
  from: number;
}

export function placeLines(text: string): PlacedLine[] {
  let from = 0;
  return text.split("\n").map((line) => {
    const placed = { text: line, from };
    from += line.length + 1;
    return placed;
  });
}

/** Where the caret belongs once another device's text has taken the place of the old: in the sentence it stood in. */
export function followPosition(position: number, old: PlacedLine[], next: PlacedLine[]): number {
  const at = old.findLastIndex(({ from }) => from <= position);
  const [before, after] = [old[at], next[findOrigins(next, old).indexOf(at)]];
  if (!before || !after) return position;
  const offset = position - before.from;
  const { start } = sharedEnds(before.text, after.text);
  const shifted = offset + after.text.length - before.text.length;
  return after.from + (offset <= start ? offset : Math.max(start, shifted));
}
