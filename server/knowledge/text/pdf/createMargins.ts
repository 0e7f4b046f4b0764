import { groupBy } from "common/groupBy";
import { ENDS_SENTENCE, type Line, type Type } from "./line";

/** Lines that begin at one left edge, and the right edge that they share. */
interface Column {
  left: number;
  right: number;
  /** How many end near its right edge, and how many there are. */
  lines: number;
  all: number;
}

/** Of right edges in descending order the first to which several lines come. A few among very many have overrun it. */
function fullEdge(rights: number[], near: number) {
  const others = Math.max(2, Math.floor(rights.length / 20));
  return rights.find((right, index) => (rights[index + others] ?? 0) >= right - near) ?? rights[0] ?? 0;
}

/** In lines. A few that stand beside others are no column of text. */
const FEWEST_BESIDE = 8;

const rightsOf = (lines: Line[]) => lines.map(({ right }) => right).sort((first, second) => second - first);

/** The right edge near which most of the lines end. */
function sharedEdge(lines: Line[], within: number, near: number) {
  const rights = rightsOf(lines);
  let [first, last, end] = [0, 0, 0];
  for (const [index, right] of rights.entries()) {
    while ((rights[end] ?? Number.NEGATIVE_INFINITY) >= right - within) end++;
    if (end - index > last - first) [first, last] = [index, end];
  }
  return { right: fullEdge(rights.slice(first, last), near), lines: last - first };
}

const columnsOf = (lines: Line[], within: number, near = within): Column[] =>
  [...groupBy(lines, ({ left }) => Math.round(left)).values()]
    .map((alike) => ({ left: alike[0]?.left ?? 0, all: alike.length, ...sharedEdge(alike, within, near) }))
    .filter(({ lines: count, all }) => count > 2 && count * 3 > all)
    .sort((first, second) => second.lines - first.lines);

/** Tells how far to the right a line could have gone, whatever else stands on its page, and how far in it begins. */
export function createMargins(pages: Line[][], { size }: Type) {
  const isAround =
    (line: Line) =>
    ({ left, right }: Pick<Line, "left" | "right">) =>
      left <= line.left + 1 && right > line.left + size;
  // Code, the cells of a table and the last line of a paragraph end where they like.
  const full = pages.map((lines) =>
    lines.filter(({ text, isCode }) => !isCode && !text.includes("\t") && !ENDS_SENTENCE.test(text)),
  );
  const all = full.flat();
  const justified = columnsOf(all, size / 2);
  const isJustified = justified.reduce((sum, { lines }) => sum + lines, 0) * 2 > all.length;
  const onPages = isJustified ? full.map((lines) => columnsOf(lines, size / 2)) : [];
  const wide = [...groupBy(all, ({ left }) => Math.round(left)).values()]
    .map((alike) => {
      const right = fullEdge(rightsOf(alike), size / 2);
      const near = alike.filter((line) => Math.abs(line.right - right) < size / 2);
      return { left: alike[0]?.left ?? 0, right, lines: near.length };
    })
    .sort((first, second) => second.lines - first.lines);
  const everywhere = isJustified ? justified : columnsOf(all, size * 4, size / 2);
  const edges = full.map((lines) => columnsOf(lines, size * 4, size / 2));

  /** The column of the page that a line is in, where another one stands beside it. */
  function columnBeside(line: Line, page: number) {
    const long = edges[page]?.filter(({ lines, all }) => lines >= FEWEST_BESIDE && lines * 3 > all * 2) ?? [];
    const own = long.find(isAround(line));
    return own && long.some(({ left }) => left > own.right) ? own : undefined;
  }

  function marginOf(line: Line, page: number) {
    const holds = isAround(line);
    // Most pages may have lines of full width that begin at the same edge.
    const narrow = isJustified ? undefined : columnBeside(line, page);
    if (narrow && line.right < narrow.right + size) return narrow.right;
    const here = onPages[page]?.filter(holds) ?? [];
    const column = here.find(({ left }) => left >= line.left - 1) ?? here[0] ?? everywhere.find(holds);
    // One that the line leaves is made of short lines, such as headings.
    const isLeft = column && line.right > column.right + size;
    const wider = isLeft && wide.find((each) => holds(each) && each.right > line.right - size);
    if (wider) return wider.right;
    return column?.right ?? (pages[page] ?? []).reduce((most, { right }) => Math.max(most, right), 0);
  }

  /** The left edge of its column or, on a page with few lines, of those around it. */
  function edgeOf(line: Line, page: number) {
    const holds = isAround(line);
    const column = edges[page]?.find(holds);
    if (column) return column.left;
    return (pages[page] ?? []).reduce(
      (least, each) => (holds(each) ? Math.min(least, each.left) : least),
      line.left,
    );
  }

  return (line: Line, page: number) => ({
    margin: marginOf(line, page),
    indent: line.left - edgeOf(line, page),
  });
}
