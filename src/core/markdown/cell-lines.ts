/**
 * The lines of a table's cell. A row is one line of Markdown, so a break inside a cell is written as a tag; such a tag
 * that was meant as text gets a backslash.
 */
export const writeCellLines = (text: string) =>
  text
    .replace(/\n+$/, "")
    .replace(/<br\s*\/?>/gi, "\\$&")
    // At the end of a path a backslash would make text of the break.
    .replaceAll("\\\n", "\\ \n")
    .replaceAll("\n", "<br>")
    .replaceAll("|", "\\|");

export const readCellLines = (cell: string) =>
  cell
    .replace(/(\\?)<br\s*\/?>/gi, (tag, backslash: string) => (backslash ? tag.slice(1) : "\n"))
    .split("\n");
