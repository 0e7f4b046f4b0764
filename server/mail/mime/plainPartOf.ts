import { isBlock, readHtml } from "./readHtml";

/** A stranger's quoted mail may nest them without end. */
const DEEPEST = 9;

/** Several blanks in the source are one, but for those that must not be broken. */
const asShown = (source: string) =>
  source
    .replace(/[ \t\r\n\f]+/g, " ")
    .replace(/^ | $/g, "")
    .replaceAll("\u00a0", " ");

const withoutScheme = (address: string) => address.trim().replace(/^(https?:\/\/|mailto:)|\/$/gi, "");

/** The plain part of a mail that was written as HTML, with its blank lines, numbers, quotes and links. */
export function plainPartOf(html: string): string {
  const lines: string[] = [];
  let line = "";
  let isPreformatted = false;
  let quotes = 0;
  /** The next number of each open list; bullets have none. */
  const lists: (number | undefined)[] = [];
  let marker = "";
  let link = { address: "", start: 0 };

  function write(text: string) {
    const depth = Math.min(lists.length, DEEPEST);
    // A task has its own sign.
    const isTask = /^[☑☐]/.test(text);
    const before = marker ? "  ".repeat(depth - 1) + (isTask ? "" : marker) : "  ".repeat(depth);
    lines.push(`${"> ".repeat(Math.min(quotes, DEEPEST))}${before}${text}`.trimEnd());
    marker = "";
  }
  function endLine(evenIfEmpty = false) {
    const text = isPreformatted ? line.replace(/\n$/, "") : asShown(line);
    line = "";
    if (text || evenIfEmpty) text.split("\n").forEach(write);
  }
  function onItem() {
    const number = lists.at(-1);
    marker = number === undefined ? "• " : `${number}. `;
    if (number !== undefined) lists[lists.length - 1] = number + 1;
  }
  function endLink() {
    const text = asShown(line.slice(link.start));
    if (text && link.address && withoutScheme(text) !== withoutScheme(link.address))
      line += ` <${link.address}>`;
    link = { address: "", start: 0 };
  }

  readHtml(html, {
    onText(text) {
      line += text;
    },
    onTag(name, opens) {
      if (name === "br") endLine(true);
      else if (name === "td" || name === "th") line += " ";
      else if (isBlock(name)) endLine();

      if (name === "hr") write("---");
      else if (name === "pre") isPreformatted = opens;
      else if (name === "blockquote") quotes = Math.max(0, quotes + (opens ? 1 : -1));
      else if (name === "ul" || name === "ol") {
        marker = "";
        if (opens) lists.push(name === "ol" ? 1 : undefined);
        else lists.pop();
      } else if (name === "li" && opens && lists.length > 0) onItem();
      else if (name === "a" && opens) link = { address: "", start: line.length };
      else if (name === "a") endLink();
    },
    onAttribute(name, value) {
      if (name === "href" && /^(https?|mailto):/i.test(value)) link.address = value;
      if (name === "start" && lists.at(-1) !== undefined) lists[lists.length - 1] = Number(value) || 1;
    },
  });
  endLine();
  return lines.join("\n").replace(/^\n+/, "").trimEnd();
}
