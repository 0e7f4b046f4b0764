import { bottomOf, type Cell, cellsOf, leftOf, partsOf, rightOf, topOf } from "./cellsOf";
import { LARGER } from "./line";
import type { Row } from "./rowsOf";

/** Its rows, in each a cell for every column. */
export type Table = Cell[][];

/** So high are the columns of a page, not the cells of a table. */
const MOST_LINES = 12;
/** A listing beside what it gives is longer. */
const MOST_CODE_LINES = 4;
/** A share of the cells. In formulas and figures things stand where they like. */
const LEAST_ORDER = 0.6;

const LIST_SIGN = /^(?:[^\p{L}\p{N}]|[[(（]?(?:\d{1,3}|\p{L}|[ivx]{1,4})[\])）.、:]|\[.*\]|\d+(?:\.\d+)*)$/iu;
const SECTION = /^(?:\d+(?:\.\d+)+|§.*)$/;
/** The answers to choose from. */
const FIRST_OPTION = /^A[.．、]\s*\S/;
const LEADER = /(?:[.·․⋅]\s?){5,}/;
const PAGE = /^\d{1,4}$/;
const WORD = /\p{Script=Han}|[a-z\d]{4}/iu;

const textOf = (cell: Cell = []) =>
  cell
    .map(({ runs }) => runs.map(({ text }) => text).join(""))
    .join(" ")
    .trim();
const countOf = (rows: Cell[][]) => rows.reduce((most, { length }) => Math.max(most, length), 0);
const sizeOf = (row: Cell[]) => row.flat().reduce((most, { size }) => Math.max(most, size), 0);

const isEntry = (row: Cell[]) => row.length === 2 && LIST_SIGN.test(textOf(row[0]));

/** A list, a table of contents or the questions of an exam. */
function isList(rows: Cell[][]) {
  const pages = rows.map((row) => textOf(row.at(-1)));
  return (
    (rows[0] && isEntry(rows[0]) && rows.filter(isEntry).length * 2 > rows.length) ||
    rows.some((row) => FIRST_OPTION.test(textOf(row[0])) || row.some((cell) => LEADER.test(textOf(cell)))) ||
    pages.every((page, index) => PAGE.test(page) && Number(page) >= Number(pages[index - 1] ?? 0))
  );
}

/** Whether rows need to be put in order. Where each is a line with all its cells, they are one already. */
function isTable(rows: Cell[][], isCode: (line: Row) => boolean) {
  const cells = rows.flat();
  const count = countOf(rows);
  const hasEmptyCells = rows.length > 3 && count > 2 && rows.some(({ length }) => length < count);
  return (
    rows.length > 1 &&
    // The lines of a formula stand above each other, too.
    (cells.some((cell) => cell.length > 1 && WORD.test(textOf(cell))) ||
      (hasEmptyCells && !cells.flat().some(isCode))) &&
    // The authors of a paper stand side by side, each with an address.
    cells.some(({ length }) => length === 1) &&
    cells.every((cell) => cell.length <= MOST_LINES && cell.filter(isCode).length <= MOST_CODE_LINES) &&
    !isList(rows)
  );
}

/** Where a cell begins, has its middle and ends: a column is set by one of the three. */
const placesOf = (cell: Cell) => [leftOf(cell), (leftOf(cell) + rightOf(cell)) / 2, rightOf(cell)];

/** How far a cell is from where those of a column stand. */
function distance(cell: Cell, column: Cell[]) {
  const places = column.map(placesOf);
  const away = placesOf(cell).map((own, index) =>
    places.reduce((sum, place) => sum + Math.abs((place[index] ?? 0) - own), 0),
  );
  return Math.min(...away);
}

/** Gives each cell of a row that has fewer of them its column. */
function inColumns(row: Cell[], columns: Cell[][]): Cell[] {
  const placed: Cell[] = columns.map(() => []);
  let next = 0;
  for (const [index, cell] of row.entries()) {
    const free = columns.slice(next, columns.length - (row.length - index) + 1);
    const distances = free.map((column) => distance(cell, column));
    next += distances.indexOf(Math.min(...distances));
    placed[next++] = cell;
  }
  return placed;
}

/** The share of cells that stand where another one of their column does. */
function orderIn(table: Table) {
  let [alike, all] = [0, 0];
  for (const column of table[0]?.keys() ?? []) {
    const places = table.flatMap((row) => (row[column]?.length ? [placesOf(row[column])] : []));
    if (places.length < 2) continue;
    const counts = [0, 1, 2].map((index) => {
      const own = places.map((place) => place[index] ?? 0).sort((first, second) => first - second);
      const usual = own[Math.floor(own.length / 2)] ?? 0;
      return own.filter((place) => Math.abs(place - usual) < 2).length;
    });
    alike += Math.max(...counts) - 1;
    all += places.length - 1;
  }
  return alike / all;
}

function tableOf(found: Cell[][], isCode: (line: Row) => boolean): Table | undefined {
  if (!isTable(found, isCode)) return undefined;
  const edges = found.filter(({ length }) => length === countOf(found)).flatMap((row) => row.map(leftOf));
  const rows = cellsOf(found.flat(2).flatMap((line) => partsOf(line, edges)));
  const full = rows.filter(({ length }) => length === countOf(rows));
  const columns = full[0]?.map((_, column) => full.map((row) => row[column] ?? [])) ?? [];
  const table = rows.map((row) => inColumns(row, columns));
  // The head may be set in another way.
  const order = Math.max(orderIn(table), table.length > 2 ? orderIn(table.slice(1)) : 0);
  return order > LEAST_ORDER ? table : undefined;
}

/** Whether a row belongs to the table of the one above. A heading has cells, too: its number and its text. */
function isNext(above: Cell[], row: Cell[]) {
  const size = sizeOf(row);
  const gap = Math.min(...above.map(bottomOf)) - Math.max(...row.map(topOf));
  const isSection = (each: Cell[]) => each.length === 2 && SECTION.test(textOf(each[0]));
  return (
    above.length > 1 &&
    row.length > 1 &&
    gap > 0 &&
    gap < size * 3 &&
    Math.max(sizeOf(above), size) < Math.min(sizeOf(above), size) * LARGER &&
    isSection(above) === isSection(row)
  );
}

/** The lines of a page, with its tables in the places of their lines. */
export function withTables(lines: Row[], isCode: (line: Row) => boolean): (Row | Table)[] {
  const lineOf = new Map(lines.flatMap((line) => partsOf(line).map((part) => [part, line])));
  const groups: Cell[][][] = [];
  for (const row of cellsOf([...lineOf.keys()])) {
    const group = groups.at(-1);
    const above = group?.at(-1);
    if (above && isNext(above, row)) group?.push(row);
    else groups.push([row]);
  }
  const tables = new Map(groups.map((rows) => [rows, tableOf(rows, isCode)]));
  // Of a line that reaches into a table, the rest stands alone.
  const parted = new Set(
    groups.flatMap((rows) => (tables.get(rows) ? rows.flat(2) : [])).map((part) => lineOf.get(part)),
  );
  const restOf = (rows: Cell[][]) =>
    rows.flat(2).map((part) => {
      const line = lineOf.get(part);
      return line && !parted.has(line) ? line : part;
    });
  return [
    ...new Set(
      groups.flatMap((rows): (Row | Table)[] => {
        const table = tables.get(rows);
        return table ? [table] : restOf(rows);
      }),
    ),
  ];
}
