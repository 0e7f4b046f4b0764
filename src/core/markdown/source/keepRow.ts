import type { KeepText } from "./carryOver";

const ROW = /^(\s*\|?)(.*?)((?<!\\)\|?\s*)$/s;

function splitRow(row: string) {
  const [, open = "", inner = "", close = ""] = ROW.exec(row) ?? [];
  return { open, cells: inner.split(/(?<!\\)\|/), close };
}

/** For each cell its place among the old ones, of which some may be gone and others new. */
function findPlaces(cells: string[], old: string[]): number[] {
  if (cells.length === old.length) return [...cells.keys()];
  let next = 0;
  return cells.map((cell) => {
    const place = old.indexOf(cell, next);
    next = Math.max(next, place + 1);
    return place;
  });
}

/** An edited row of a table with the bars and the padding that it had. */
export function keepRow(source: string, before: string, after: string, keepText: KeepText): string {
  const kept = splitRow(source);
  const old = splitRow(before).cells;
  const next = splitRow(after).cells;
  const places = findPlaces(next, old);
  const cells = next.map((cell, at) => {
    const place = places[at] ?? -1;
    const stored = kept.cells[place];
    if (stored === undefined || cell === old[place]) return stored ?? cell;
    // In an empty cell the first blank is the left one.
    const [, left = "", text = "", right = ""] = /^(\s*(?=\S)|\s?)(.*?)(\s*)$/s.exec(stored) ?? [];
    const written = keepText(text, old[place]?.trim() ?? "", cell.trim());
    // Right before a bar a backslash would make text of it.
    return left + written + (right || (written.endsWith("\\") ? " " : ""));
  });
  // What goes beyond the header's columns is not shown, and so not written.
  cells.push(...kept.cells.slice(old.length));
  // A short row is filled up only as far as something is written in it.
  while (next.length === old.length && cells.length > kept.cells.length && !cells.at(-1)?.trim()) cells.pop();
  // Without a bar beside it an empty cell would not count.
  const isOpen = (!kept.open.trim() && !cells[0]?.trim()) || (!kept.close.trim() && !cells.at(-1)?.trim());
  return isOpen ? after : kept.open + cells.join("|") + kept.close;
}
