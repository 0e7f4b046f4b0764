import { groupBy } from "common/groupBy";
import { LARGER, type Line, type Type } from "./line";

const MOST_LINES = 3;
const NUMBER = /\d+|(?<!\p{L})[ivxlc]+(?!\p{L})/giu;

/** The first of these lines: up to three that stand apart from the others, or one. */
function edgeOf(lines: Line[], gap: number) {
  const end = lines.findIndex((line, index) => {
    const next = lines[index + 1];
    return !next || Math.abs(line.height - next.height) > gap;
  });
  const isApart = end < MOST_LINES;
  return lines.slice(0, isApart ? end + 1 : 1).map((line) => ({ line, isApart }));
}

const signsIn = (lines: Line[]) => lines.reduce((sum, { text }) => sum + text.length, 0);
const withoutNumbers = (text: string) => text.replace(NUMBER, "0");

/** By what a line is known again on another page: its words, or the page's own number. */
function marksOf({ text, table }: Line, page: number, isApart: boolean) {
  if (table) return [];
  const words = /\p{L}/u.test(text) ? [text] : [];
  // The rows of a table, too, may differ in their numbers only.
  if (!isApart) return words;
  const numbers = text
    .split("\t")
    .flatMap((part) => /^\D{0,3}(\d{1,4})(?:\D{1,5}\d+)?\D{0,3}$/.exec(part)?.[1] ?? []);
  return [...words.map(withoutNumbers), ...numbers.map((number) => Number(number) - page)];
}

interface Edge {
  line: Line;
  isApart: boolean;
  marks: (string | number)[];
  /** Whether it is little beside the rest of its page. Else it may be what the page is there for. */
  isLittle: boolean;
}

function edgesOf(lines: Line[], page: number, gap: number): Edge[] {
  const downwards = lines.toSorted((first, second) => second.height - first.height);
  const found = [downwards, downwards.toReversed()].flatMap((each) => edgeOf(each, gap));
  // On a short page both ends may be one.
  const edges = [...new Map(found.map((edge) => [edge.line, edge])).values()];
  const isLittle = signsIn(edges.map(({ line }) => line)) * 2 < signsIn(lines);
  return edges.map((edge) => ({ ...edge, isLittle, marks: marksOf(edge.line, page, edge.isApart) }));
}

/** From so many pages on it is no accident that a line has the number of its page. */
const FEWEST_NUMBERED = 3;

/**
 * Running heads and page numbers would stand in the middle of sentences. They return at one height on most pages. The
 * name of a chapter or the authors may change, but not the place of the page's number beside it.
 */
export function withoutRunningLines(pages: Line[][], { size, leading }: Type): Line[][] {
  const edges = pages.flatMap((lines, page) => edgesOf(lines, page, leading * 1.3));
  const written = pages.filter(({ length }) => length).length;
  const running = new Set<Line>();
  const ends = new Set(edges.map(({ line }) => line));
  const inside = pages.flat().filter((line) => !ends.has(line) || line.size > size * LARGER);
  const texts = new Set(inside.map(({ text }) => withoutNumbers(text)));
  /** The title of a chapter may return on a single page, but it stands above the chapter as well. */
  const isKnown = ({ line }: Edge) =>
    line.size < size * LARGER &&
    /\p{L}/u.test(line.text) &&
    line.text.split("\t").every((part) => !/\p{L}/u.test(part) || texts.has(withoutNumbers(part)));
  for (const level of groupBy(edges, ({ line }) => Math.round(line.height)).values()) {
    const known = groupBy(
      level.flatMap(({ marks, isLittle }) => (isLittle ? marks : [])),
      (mark) => mark,
    );
    const timesOf = (mark: string | number) => known.get(mark)?.length ?? 0;
    const isNumbered = ({ marks }: Edge) =>
      marks.some((mark) => typeof mark === "number" && timesOf(mark) >= FEWEST_NUMBERED);
    for (const edge of level) if (isNumbered(edge)) running.add(edge.line);
    const isHead =
      level.length > Math.max(1, written / 2) && level.every(({ isApart, isLittle }) => isApart && isLittle);
    if (isHead) for (const edge of level) if (isKnown(edge)) running.add(edge.line);
    const returning = level.filter(({ marks }) => marks.some((mark) => timesOf(mark) > 1));
    if (returning.length <= Math.max(1, written / 2)) continue;
    // The title of slides that build up, or the head of a long table, returns as well. Once it has to be read.
    const read = new Set<string>();
    for (const { line, isApart } of returning) {
      const words = withoutNumbers(line.text);
      if (read.has(words) || (isApart && line.size < size * LARGER)) running.add(line);
      read.add(words);
    }
  }
  return pages.map((lines) => lines.filter((line) => !running.has(line)));
}
