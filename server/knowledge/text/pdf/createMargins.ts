import { groupBy } from "common/groupBy";
import { ENDS_SENTENCE, type Line, type Type } from "./line";

/** Lines that begin at one left edge, and the right edge that they share. */
interface Column {
  left: number;
  right: number;
  lines: number;
}

/** The right edge near which most of the lines end. */
function sharedEdge(lines: Line[], within: number) {
  const rights = lines.map(({ right }) => right).sort((first, second) => second - first);
  let best = { right: 0, lines: 0 };
  let end = 0;
  for (const [index, right] of rights.entries()) {
    while ((rights[end] ?? Number.NEGATIVE_INFINITY) >= right - within) end++;
    if (end - index > best.lines) best = { right, lines: end - index };
  }
  return best;
}

/** The rightmost edge near which several lines end: in a text of short paragraphs most do not come so far. */
function fullEdge(lines: Line[], within: number) {
  const rights = lines.map(({ right }) => right).sort((first, second) => second - first);
  const right = rights.find((each, index) => (rights[index + 2] ?? 0) >= each - within) ?? 0;
  return { right, lines: rights.filter((each) => each <= right && each >= right - within).length };
}

const columnsOf = (lines: Line[], within: number): Column[] =>
  [...groupBy(lines, ({ left }) => Math.round(left)).values()]
    .map((alike) => ({ left: alike[0]?.left ?? 0, all: alike.length, ...sharedEdge(alike, within) }))
    .filter(({ lines: count, all }) => count > 2 && count * 3 > all)
    .sort((first, second) => second.lines - first.lines);

/** Tells how far to the right a line could have gone, whatever else stands on its page. */
export function createMargins(pages: Line[][], { size }: Type) {
  // Code, the cells of a table and the last line of a paragraph end where they like.
  const full = pages.map((lines) =>
    lines.filter(({ text, isCode }) => !isCode && !text.includes("\t") && !ENDS_SENTENCE.test(text)),
  );
  const all = full.flat();
  const justified = columnsOf(all, size / 2);
  const isJustified = justified.reduce((sum, { lines }) => sum + lines, 0) * 2 > all.length;
  const onPages = isJustified ? full.map((lines) => columnsOf(lines, size / 2)) : [];
  const wide = [...groupBy(all, ({ left }) => Math.round(left)).values()]
    .map((alike) => ({ left: alike[0]?.left ?? 0, ...fullEdge(alike, size / 2) }))
    .sort((first, second) => second.lines - first.lines);
  const everywhere = isJustified ? justified : columnsOf(all, size * 4);

  return (line: Line, page: number) => {
    const holds = ({ left, right }: Column) => left <= line.left + 1 && right > line.left + size;
    const here = onPages[page]?.filter(holds) ?? [];
    const column = here.find(({ left }) => left >= line.left - 1) ?? here[0] ?? everywhere.find(holds);
    // One that the line leaves is made of short lines, such as headings.
    const isLeft = column && line.right > column.right + size;
    const wider = isLeft && wide.find((each) => holds(each) && each.right > line.right - size);
    if (wider) return wider.right;
    return column?.right ?? (pages[page] ?? []).reduce((most, { right }) => Math.max(most, right), 0);
  };
}
