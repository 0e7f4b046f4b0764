import { CHINESE } from "./line";
import type { Row, Run } from "./rowsOf";

/** The lines of a cell, one below the other. */
export type Cell = Row[];

export const topOf = (cell: Cell) => cell[0]?.height ?? 0;
export const bottomOf = (cell: Cell) => cell.at(-1)?.height ?? 0;
export const leftOf = (cell: Cell) =>
  cell.reduce((least, { left }) => Math.min(least, left), Number.POSITIVE_INFINITY);
export const rightOf = (cell: Cell) => cell.reduce((most, { right }) => Math.max(most, right), 0);

const BETWEEN_CHINESE = new RegExp(`(?<=[${CHINESE}]) (?=[${CHINESE}])`, "gu");
const CHINESE_SIGN = new RegExp(`[${CHINESE}]`, "gu");
/** In halves of a Chinese sign. */
const widthOf = (text: string) => text.length + (text.match(CHINESE_SIGN)?.length ?? 0);

/** Chinese cells that nearly touch may come as one run, with a space at the edge between them. */
function runsAt(edges: number[], run: Run): Run[] {
  const sign = run.width / widthOf(run.text);
  for (const { index } of run.text.matchAll(BETWEEN_CHINESE)) {
    const left = run.left + widthOf(run.text.slice(0, index + 1)) * sign;
    const edge = edges.find((each) => Math.abs(each - left) < run.size / 2);
    if (edge === undefined) continue;
    const rest = { ...run, text: run.text.slice(index + 1), left: edge, width: run.left + run.width - edge };
    const first = { ...run, text: run.text.slice(0, index), width: left - sign - run.left };
    return [first, ...runsAt(edges, rest)];
  }
  return [run];
}

/** What a wide gap parts in a line, or the left edge of a column that is known already. */
export function partsOf(line: Row, edges: number[] = []): Row[] {
  const parts: Row[] = [];
  let isApart = true;
  const runs = edges.length > 0 ? line.runs.flatMap((run) => runsAt(edges, run)) : line.runs;
  for (const run of runs) {
    const last = parts.at(-1);
    if (run.text === " ") {
      if (run.width > run.size * 1.1) isApart = true;
      else last?.runs.push(run);
    } else if (isApart || !last || edges.some((edge) => Math.abs(edge - run.left) < 0.7)) {
      parts.push({ ...line, runs: [run], left: run.left, right: run.left + run.width });
      isApart = false;
    } else {
      last.runs.push(run);
      last.right = Math.max(last.right, run.left + run.width);
    }
  }
  return parts;
}

/** As a part of the type's height. Cells that stand in the middle of their row may be half a line apart. */
const LINE_APART = 0.7;

/** Whether a line goes on in a cell. */
function isIn(cell: Cell, line: Row, isFirst: boolean) {
  const fall = bottomOf(cell) - line.height;
  if (fall < line.size * LINE_APART || fall > line.size * 2) return false;
  const [left, right] = [leftOf(cell), rightOf(cell)];
  if (line.left >= right || line.right <= left) return false;
  return isFirst || line.left > left - 1 || Math.abs(line.left + line.right - left - right) < 2;
}

/** Whether a line begins the next cell. A file has them one after the other, so it stands no lower than the last one. */
const isBeside = (cell: Cell, line: Row) =>
  line.height > bottomOf(cell) - line.size * LINE_APART && line.left > leftOf(cell) + line.size;

/** The first cell of a row has taken the lines above it, too. */
function withoutLinesAbove([first = [], ...others]: Cell[]): Cell[][] {
  // A cell may stand in the middle of its row.
  const tops = others.map((cell) => topOf(cell) + Math.max(0, bottomOf(cell) - bottomOf(first)));
  const start = first.findIndex(({ height, size }) => height < Math.max(...tops) + size * 0.3);
  return others.length > 0 && start > 0
    ? [[first.slice(0, start)], [first.slice(start), ...others]]
    : [[first, ...others]];
}

/** Rows of cells. Other text comes as rows with a single one. */
export function cellsOf(lines: Row[]): Cell[][] {
  const rows: Cell[][] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    const cell = row?.at(-1);
    if (row && cell && isIn(cell, line, row.length === 1)) cell.push(line);
    else if (row && cell && isBeside(cell, line)) row.push([line]);
    else rows.push([[line]]);
  }
  return rows.flatMap(withoutLinesAbove);
}
