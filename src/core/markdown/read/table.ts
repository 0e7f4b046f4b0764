import { readCellLines } from "../cell-lines";
import { readInline } from "./inline";

const DELIMITER_ROW = /^\s*\|?\s*:?-{3,}:?\s*(?:\|\s*:?-{3,}:?\s*)+\|?\s*$/;

/** A bar behind a backslash is text. Taken for the end of a cell it would push the row's last cell out. */
export const splitRow = (line: string) =>
  line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, "")
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll("\\|", "|"));

export const startsTable = (line: string, next: string | undefined) =>
  line.includes("|") && next !== undefined && DELIMITER_ROW.test(next);

const readCell = (cell = "") => readCellLines(cell).map(readInline).join("<br>");

/** Reads the table whose header row stands at `start` and gives the position of the first line after it. */
export function readTable(lines: string[], start: number): { html: string; next: number } {
  const header = splitRow(lines[start] ?? "");
  let next = start + 2;
  let body = "";
  for (; lines[next]?.includes("|"); next += 1) {
    const cells = splitRow(lines[next] ?? "");
    body += `<tr>${header.map((_, column) => `<td>${readCell(cells[column])}</td>`).join("")}</tr>`;
  }
  const head = header.map((cell) => `<th>${readCell(cell)}</th>`).join("");
  return {
    html: `<table class="cloud-note-table"><thead><tr>${head}</tr></thead><tbody>${body}</tbody></table>`,
    next,
  };
}
