import { onOneLine } from "common/text";
import { writeCellLines } from "../cell-lines";
import { type WritingOptions, writeContent } from "./inline";

const cellsOf = (row: Element | null | undefined) =>
  [...(row?.children ?? [])].filter((cell) => /^t[hd]$/.test(cell.localName));

function writeCell(cell: Element, options: WritingOptions): string {
  const lines = writeContent(cell.childNodes, options).split("\n").map(onOneLine);
  return options.visibleOnly ? lines.join(" ") : writeCellLines(lines.join("\n"));
}

const writeRow = (cells: string[]) => `| ${cells.join(" | ")} |`;

export function writeTable(table: HTMLElement, options: WritingOptions): string[] {
  const headerRow = table.querySelector("thead tr") ?? table.querySelector("tr");
  const header = cellsOf(headerRow).map((cell) => writeCell(cell, options));
  if (header.length === 0) return [];

  const rows = [...table.querySelectorAll("tbody tr")].filter((row) => row !== headerRow);
  return [
    writeRow(header),
    writeRow(header.map(() => "---")),
    ...rows.map((row) => {
      const cells = cellsOf(row);
      return writeRow(header.map((_, column) => (cells[column] ? writeCell(cells[column], options) : "")));
    }),
  ];
}
