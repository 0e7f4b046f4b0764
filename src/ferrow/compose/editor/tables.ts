const CELL_GAP = "\u2003";

/** The editor knows no tables, and would run their cells together: here each row is a line. */
export function withTablesAsLines(html: string) {
  if (!/<table/i.test(html)) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");

  function lineOf({ cells }: HTMLTableRowElement) {
    const line = body.ownerDocument.createElement("div");
    for (const cell of cells) line.append(...(line.firstChild ? [CELL_GAP] : []), ...cell.childNodes);
    return line;
  }

  // Those inside a cell first.
  for (const table of [...body.querySelectorAll("table")].reverse())
    table.replaceWith(...(table.caption?.childNodes ?? []), ...[...table.rows].map(lineOf));
  return body.innerHTML;
}
