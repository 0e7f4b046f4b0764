import { isElement } from "../../markdown/note-elements";
import { dropBlankTexts } from "./blank";

const PARTS = "thead, tbody, tr, th, td";

/** Takes text that stands in no cell out of a table, and fills the rows: Markdown has no cells beyond its head. */
export function tidyTable(table: HTMLTableElement) {
  const loose = [table, ...table.querySelectorAll("thead, tbody, tr")].flatMap((part) => {
    dropBlankTexts(part);
    return [...part.childNodes].filter((node) => !isElement(node) || !node.matches(PARTS));
  });
  table.after(...loose);
  const rows = [...table.rows];
  const width = Math.max(...rows.map(({ cells }) => cells.length));
  for (const row of rows) {
    while (row.cells.length < width) row.append(document.createElement(row.cells[0]?.localName ?? "td"));
  }
}
