import { groupBy } from "common/groupBy";
import { ENDS_SENTENCE, LARGER, type Line, ranked, type Type } from "./line";

const MOST_LINES = 3;
const NUMBER = /\d+|(?<!\p{L})[ivxlc]+(?!\p{L})/giu;
/** "第 3 页 共 8 页", "Page 3 of 8", "- 3 -", "3 / 8": no part of the text, however near it stands. */
const PAGE_COUNT =
  /^(?:第\s*\d+\s*页(?:\s*[,，/]?\s*共\s*\d+\s*页)?|page\s+\d+(?:\s+of\s+\d+)?|([-–—])\s*\d+\s*\1|\d+\s*\/\s*\d+)$/i;

/** The first of these lines: up to three that stand apart from the others, or one. */
function edgeOf(lines: Line[], gap: number) {
  const end = lines.findIndex((line, index) => {
    const next = lines[index + 1];
    return !next || Math.abs(line.height - next.height) > gap;
  });
  const isApart = end < MOST_LINES;
  return lines.slice(0, isApart ? end + 1 : 1).map((line) => ({
    line,
    isApart: isApart || PAGE_COUNT.test(line.text),
  }));
}

const signsIn = (lines: Line[]) => lines.reduce((sum, { text }) => sum + text.length, 0);
const withoutNumbers = (text: string) => text.replace(NUMBER, "0");
/** A running head may have the title in capitals, and its number with other signs. */
const titleOf = (text: string) =>
  withoutNumbers(text.normalize("NFKC"))
    .toLowerCase()
    .replace(/^\s*(?:chapter|appendix|section)\b/, "")
    .replace(/\P{L}/gu, "");

/** By what a line is known again on another page: its words, or the page's own number. */
function marksOf({ text, table }: Line, page: number, isApart: boolean) {
  if (table) return [];
  const words = /\p{L}/u.test(text) ? [text] : [];
  // The rows of a table, too, may differ in their numbers only.
  const numbers = isApart
    ? text.split("\t").flatMap((part) => /^\D{0,3}(\d{1,4})(?:\D{1,5}\d+)?\D{0,3}$/.exec(part)?.[1] ?? [])
    : (/^[^\p{L}\d]{0,3}(\d{1,4})[^\p{L}\d]{0,3}$/u.exec(text)?.slice(1) ?? []);
  return [
    ...(isApart ? words.map(withoutNumbers) : words),
    ...numbers.map((number) => Number(number) - page),
  ];
}

interface Edge {
  line: Line;
  isFoot: boolean;
  isApart: boolean;
  marks: (string | number)[];
  /** Whether it is little beside the rest of its page. Else it may be what the page is there for. */
  isLittle: boolean;
}

function edgesOf(lines: Line[], page: number, gap: number): Edge[] {
  const downwards = lines.toSorted((first, second) => second.height - first.height);
  const found = [
    ...edgeOf(downwards.toReversed(), gap).map((edge) => ({ ...edge, isFoot: true })),
    ...edgeOf(downwards, gap).map((edge) => ({ ...edge, isFoot: false })),
  ];
  // On a short page both ends may be one, which counts as its head.
  const edges = [...new Map(found.map((edge) => [edge.line, edge])).values()];
  const isLittle = signsIn(edges.map(({ line }) => line)) * 2 < signsIn(lines);
  return edges.map((edge) => ({ ...edge, isLittle, marks: marksOf(edge.line, page, edge.isApart) }));
}

/** The edges at one height, give or take a point. */
function levelsOf(edges: Edge[]): Iterable<Edge[]> {
  const heightOf = ({ line }: Edge) => Math.round(line.height);
  const levels = new Map<number, number>();
  for (const [height] of ranked(edges.map((edge) => [heightOf(edge), 1])))
    for (const near of [height, height - 1, height + 1]) if (!levels.has(near)) levels.set(near, height);
  return groupBy(edges, (edge) => levels.get(heightOf(edge))).values();
}

/** What a footnote says, or a foot beside the page's number. */
const textBelow = ({ line, isFoot }: Edge) =>
  (isFoot && !line.table && /^(?:\d{1,3}|[①-⑳])(.*\p{L}.*)$/u.exec(line.text)?.[1]) || "";

/** From so many pages on it is no accident that a line has the number of its page, or stands apart at one height. */
const FEWEST = 3;

/**
 * Running heads and page numbers would stand in the middle of sentences. They return at one height on most pages. The
 * name of a chapter or the authors may change, but not the place of the page's number beside it.
 */
export function withoutRunningLines(pages: Line[][], { size, leading }: Type): Line[][] {
  const all = pages.flatMap((lines, page) => edgesOf(lines, page, leading * 1.3));
  const written = pages.filter(({ length }) => length).length;
  const running = new Set<Line>();
  const ends = new Set(all.map(({ line }) => line));
  const inside = pages.flat().filter((line) => !ends.has(line) || line.size > size * LARGER);
  const titles = new Set(inside.map(({ text }) => titleOf(text)));
  /** The title of a chapter may return on a single page, but it stands above the chapter as well. */
  const isKnown = ({ text, table }: Line) => {
    const parts = table ? [] : text.split("\t").map(titleOf).filter(Boolean);
    return parts.length > 0 && parts.every((part) => titles.has(part));
  };
  /** With one on each page, footnotes are counted like the pages, and may differ in their numbers only. */
  const textsBelow = groupBy(all.filter(textBelow), textBelow);
  const isFootnote = (edge: Edge) =>
    textsBelow.get(textBelow(edge))?.length === 1 &&
    (ENDS_SENTENCE.test(edge.line.text) || !isKnown(edge.line));
  const edges = all.filter((edge) => !isFootnote(edge));
  /** Whether lines in smaller type stand higher than all others on any page, or lower. */
  function areOutermost(level: Edge[]) {
    const height = level[0]?.line.height ?? 0;
    const away = pages.flat().map((line) => line.height - height);
    return (
      level.every(({ line }) => line.size < size) &&
      (away.every((distance) => distance < 2) || away.every((distance) => distance > -2))
    );
  }

  for (const level of levelsOf(edges)) {
    const known = groupBy(
      level.flatMap(({ marks, isApart, isLittle }) =>
        marks.filter((mark) => isLittle && (isApart || typeof mark === "string")),
      ),
      (mark) => mark,
    );
    const timesOf = (mark: string | number) => known.get(mark)?.length ?? 0;
    const isNumbered = ({ marks }: Edge) =>
      marks.some((mark) => typeof mark === "number" && timesOf(mark) >= FEWEST);
    for (const edge of level) if (isNumbered(edge)) running.add(edge.line);
    // A paragraph may also stand apart at the edge of its page, but then it tells something new.
    const heads = level.filter(
      ({ line, marks }) => isKnown(line) || marks.some((mark) => timesOf(mark) >= FEWEST),
    );
    const areHeads =
      heads.length >= Math.max(FEWEST, written / 4, level.length * 0.75) &&
      (level.filter(({ isApart }) => isApart).length >= level.length * 0.9 || areOutermost(level));
    if (areHeads) for (const { line } of heads) if (line.size < size * LARGER) running.add(line);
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
