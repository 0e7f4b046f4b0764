import { onOneLine } from "common/text";
import { isBlock, readHtml } from "./readHtml";

/** What a reader sees of the HTML, line by line: for searching, and for the beginning that a list shows. */
export function htmlToText(html: string): string {
  const lines: string[] = [];
  let line = "";
  let preformatted = false;

  function endLine(evenIfEmpty = false) {
    const text = preformatted ? line : onOneLine(line);
    if (text || (evenIfEmpty && lines.at(-1))) lines.push(text);
    line = "";
  }

  readHtml(html, {
    onText(text) {
      line += text;
    },
    onTag(name, opens) {
      if (name === "br") endLine(true);
      else if (name === "td" || name === "th") line += " ";
      else if (isBlock(name)) endLine();
      if (name === "pre") preformatted = opens;
    },
  });
  endLine();
  return lines.join("\n").trim();
}
