import { DOMSerializer, type Node as EditorNode } from "@tiptap/pm/model";
import { isHeldPicture } from "@/core/copied-pictures";
import { toLines } from "@/core/editor/clipboard/pasted-blocks";
import { dropBlankTexts, isBlank } from "@/core/editor/document/blank";

/** What the editor writes reads the same in every mail program, and `readMailHtml` gives it back as it was typed. */

const UNBROKEN_BLANK = "\u00a0";
const CELL_GAP = "\u2003";
const BLOCKS = "p, h1, h2, h3";
const SIGN = "data-task-sign";
const INLINE = "a, b, em, font, i, mark, s, span, strong, u";
const OWN_LINES = "blockquote, div, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, section, ul";
const SEEN = "br, hr, img, p";

/** Whether the text begins or ends a line of its block. */
function isAtEdge(text: Text, block: Element, side: "previousSibling" | "nextSibling") {
  let node: Node = text;
  while (node !== block && !node[side]) node = node.parentNode as ParentNode;
  return node === block || node[side]?.nodeName === "BR";
}

/** A reader of HTML sees one of several blanks, and none at the edge of a line. */
function keepBlanks(block: Element) {
  const texts = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    text.data = text.data
      .replace(/ (?= )/g, UNBROKEN_BLANK)
      .replace(/^ /, (blank) => (isAtEdge(text, block, "previousSibling") ? UNBROKEN_BLANK : blank))
      .replace(/ $/, (blank) => (isAtEdge(text, block, "nextSibling") ? UNBROKEN_BLANK : blank));
  }
}

/** A line that ends in a break, or has nothing in it, is not shown without one more. */
function keepLastLine(block: Element) {
  let last: Node = block;
  while (last.lastChild) last = last.lastChild;
  if (last === block || last.nodeName === "BR") block.append(block.ownerDocument.createElement("br"));
}

/** Mail programs drop checkboxes, and would leave a bare bullet. */
function writeTask(item: Element) {
  const sign = item.ownerDocument.createElement("span");
  sign.setAttribute(SIGN, "");
  sign.textContent = item.getAttribute("data-checked") === "true" ? "☑ " : "☐ ";
  const content = item.querySelector(":scope > div");
  item.replaceChildren(...(content?.childNodes ?? []));
  item.firstElementChild?.prepend(sign);
}

export function writeMailHtml({ content, type }: EditorNode) {
  // A document of its own fetches no picture.
  const document = window.document.implementation.createHTMLDocument();
  const { body } = document;
  DOMSerializer.fromSchema(type.schema).serializeFragment(content, { document }, body);
  for (const block of body.querySelectorAll(BLOCKS)) {
    keepBlanks(block);
    keepLastLine(block);
  }
  for (const list of body.querySelectorAll<HTMLElement>("ul[data-type=taskList]"))
    list.setAttribute("style", "list-style-type: none; padding-left: 0");
  for (const item of body.querySelectorAll("li[data-type=taskItem]")) writeTask(item);
  for (const picture of body.querySelectorAll("img")) {
    if (isHeldPicture(picture.getAttribute("src"))) picture.remove();
    else picture.setAttribute("style", "max-width: 100%; height: auto");
  }
  return body.innerHTML;
}

/** Sources are often indented, and have comments and empty boxes. */
function isSeen(node: Node) {
  if (node instanceof Comment) return false;
  if (/[^ \t\r\n]/.test(node.textContent ?? "")) return true;
  return node instanceof Element && (node.matches(SEEN) || node.querySelector(SEEN) !== null);
}

function beside(node: Node, side: "previousSibling" | "nextSibling") {
  let other = node[side];
  while (other && !isSeen(other)) other = other[side];
  return other;
}

/** The break that ends a line is no line of its own, and a line or box with nothing else in it is an empty one. */
function readLastBreak(lineBreak: Element, isPasted: boolean) {
  let last = lineBreak;
  while (!beside(last, "nextSibling") && last.parentElement?.matches(INLINE)) last = last.parentElement;
  const [before, next] = [beside(last, "previousSibling"), beside(last, "nextSibling")];
  const box = last.parentElement;
  const emptyLine = lineBreak.ownerDocument.createElement("p");
  if (next instanceof Element && next.matches(OWN_LINES)) {
    lineBreak.remove();
    const isAlone = last === lineBreak || !isSeen(last);
    const beginsLine =
      !before ||
      (before instanceof Element && (before.matches(OWN_LINES) || before.querySelector(OWN_LINES)));
    if (isAlone && beginsLine) next.before(emptyLine);
  } else if (!next && box?.matches("div, li, section, h1, h2, h3, h4, h5, h6, p")) {
    lineBreak.remove();
    if (box.matches("div, section") && !isSeen(box)) box.replaceWith(emptyLine);
    // The editor drops the last break of each pasted block: without this one, that of an empty line.
    else if (isPasted) box.append(lineBreak);
  }
}

/** The editor knows no tables, and would run their cells together: here each row is a line. */
function readRow({ cells, ownerDocument }: HTMLTableRowElement) {
  const inBox = (content: (Node | string)[]) => {
    const box = ownerDocument.createElement("div");
    box.append(...content);
    return box;
  };
  const contents = [...cells].map((cell) => {
    // Word processors put paragraphs into their cells.
    if (cell.querySelector(":scope > :is(p, div)")) dropBlankTexts(cell);
    const content = toLines(cell.childNodes);
    return content.slice(0, content.findLastIndex((node) => !isBlank(node)) + 1);
  });
  // What only places things on the page keeps them one below the other.
  const isLayout =
    cells.length < 2 ||
    contents.slice(0, -1).some((content) => content.some(({ nodeName }) => nodeName === "BR")) ||
    [...cells].some((cell) => cell.querySelector("ul, ol, blockquote, pre, hr"));
  if (isLayout) return [...cells].map(({ childNodes }) => inBox([...childNodes]));
  return [inBox(contents.flatMap((content) => [CELL_GAP, ...content]).slice(1))];
}

function readTable(table: HTMLTableElement) {
  table.replaceWith(...(table.caption?.childNodes ?? []), ...[...table.rows].flatMap(readRow));
}

/** The HTML of any mail program, so that the editor shows each line of it once. */
export function readMailHtml(html: string, isPasted = false) {
  if (!/<(table|br)\b|data-task-sign/i.test(html)) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const sign of body.querySelectorAll(`[${SIGN}]`)) sign.remove();
  // Those inside a cell first.
  for (const table of [...body.querySelectorAll("table")].reverse()) readTable(table);
  for (const lineBreak of body.querySelectorAll("br")) readLastBreak(lineBreak, isPasted);
  return body.innerHTML;
}
