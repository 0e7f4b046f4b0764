import { groupBy } from "common/groupBy";
import { LARGER, ranked } from "./line";
import type { Row, Run } from "./rowsOf";

const FEWEST = 5;
/** Some manuscripts number each fifth line only. */
const STEPS = [1, 5];

const styleOf = ({ font, size }: Run) => `${font} ${size}`;

/**
 * The number that stands before a line, apart from it, or beside it as a line of its own. That of a section is as large
 * as its title, and that of a footnote stands higher than its text.
 */
function numberOf({ runs: [first, gap, next] }: Row) {
  if (!first || !/^\d{1,5}$/.test(first.text)) return undefined;
  const isBefore =
    gap?.text === " " && next && first.size * LARGER < next.size && Math.abs(first.height - next.height) < 1;
  return isBefore || !gap ? first : undefined;
}

/** The types in which little but numbers is written that count the lines of a listing or a manuscript. */
function stylesOfLineNumbers(rows: Row[]): Set<string> {
  const runs = groupBy(
    rows.flatMap((row) => row.runs.filter(({ text }) => text.trim())),
    styleOf,
  );
  const numbers = groupBy(
    rows.flatMap((row) => numberOf(row) ?? []),
    styleOf,
  );
  const sizes = rows.flatMap((row) =>
    row.runs.map(({ size, text }): [number, number] => [size, text.length]),
  );
  const [[usual] = [0]] = ranked(sizes);
  const styles = new Set<string>();
  for (const [style, own] of numbers) {
    // The numbers in a column of a table are as large as its words.
    if ((own[0]?.size ?? 0) * LARGER > usual) continue;
    const counting = own.filter(
      ({ text }, index) => text === "1" || STEPS.includes(Number(text) - Number(own[index - 1]?.text)),
    );
    if (own.length >= FEWEST && counting.length > own.length * 0.8)
      if (own.length > (runs.get(style)?.length ?? 0) * 0.8) styles.add(style);
  }
  return styles;
}

/** Line numbers would stand in the middle of sentences, and before each line of code. */
export function withoutLineNumbers(pages: Row[][]): Row[][] {
  const styles = stylesOfLineNumbers(pages.flat());
  function withoutNumber(row: Row): Row[] {
    const number = numberOf(row);
    if (!number || !styles.has(styleOf(number))) return [row];
    const runs = row.runs.slice(2);
    return runs[0] ? [{ ...row, runs, left: runs[0].left }] : [];
  }
  return styles.size > 0 ? pages.map((rows) => rows.flatMap(withoutNumber)) : pages;
}
