import { onOneLine } from "common/text";
import { inertDocument } from "../../markdown/inertDocument";
import { htmlOf } from "../../markdown/normalise/normalise-editor-html";
import { normaliseNodes } from "../../markdown/normalise/normaliseNodes";
import { CARET_HOLD, isElement, isHandle, isList, TASK, taskIsDone } from "../../markdown/note-elements";
import { elementAround, selectedRange } from "../document/selection";

interface Copy {
  text: string;
  html: string;
}

const BLOCK = /^(?:div|p|h[1-4]|blockquote|pre)$/;

const wholeNumber = (element: Element, attribute: string) =>
  Number.parseInt(element.getAttribute(attribute) ?? "", 10) || undefined;

function numberOf(item: Element): number {
  const list = item.parentElement;
  const place = [...(list?.children ?? [])].indexOf(item);
  return wholeNumber(item, "value") ?? ((list && wholeNumber(list, "start")) ?? 1) + place;
}

const markerOf = (item: Element) => (item.parentElement?.localName === "ol" ? `${numberOf(item)}. ` : "- ");

function listText(list: HTMLElement, level: number): string {
  return [...list.children]
    .filter((child) => child.localName === "li")
    .map((item) => {
      const own = [...item.childNodes].filter((node) => !isList(node));
      const text = onOneLine(own.map(copyText).join(""));
      const nested = [...item.children].filter(isList).map((deeper) => listText(deeper, level + 1));
      return `${"  ".repeat(level)}${markerOf(item)}${text}\n${nested.join("")}`;
    })
    .join("");
}

/** The plain text of a copied node, with the markers that lists show. */
function copyText(node: Node): string {
  if (node instanceof Text) return node.data;
  if (!isElement(node) || isHandle(node)) return "";
  if (node.localName === "br") return "\n";
  if (isList(node)) return listText(node, 0);
  const text = copyTextOf(node);
  if (node.matches(TASK)) return `- [${taskIsDone(node) ? "x" : " "}] ${onOneLine(text)}\n`;
  if (/^t[hd]$/.test(node.localName)) return text.trim() + (node.nextSibling ? "\t" : "\n");
  return BLOCK.test(node.localName) ? `${text.trimEnd()}\n` : text;
}

const copyTextOf = (parent: Node) => [...parent.childNodes].map(copyText).join("");

const itemAround = (node: Node) => elementAround(node)?.closest("li");

/** Keeps the marker of a list item of which only a part is copied. */
function withMarker(item: Element, root: HTMLElement, copy: Copy): Copy {
  let level = 0;
  for (let holder = item.parentElement?.closest("li"); holder && root.contains(holder); ) {
    level += 1;
    holder = holder.parentElement?.closest("li");
  }
  const isNumbered = item.parentElement?.localName === "ol";
  const [open, close] = isNumbered ? [`<ol start="${numberOf(item)}">`, "</ol>"] : ["<ul>", "</ul>"];
  return {
    text: `${"  ".repeat(level)}${markerOf(item)}${copy.text}`,
    html: `${open}<li>${copy.html}</li>${close}`,
  };
}

const SURROUNDINGS = "b, strong, i, em, s, strike, a, code, ul, ol, pre, table, thead, tbody, tr";

/** The selected nodes with what makes them links, items, rows or lines of code: a paste would lose it. */
function withSurroundings(range: Range): Node {
  let content: Node = range.cloneContents();
  let holder = elementAround(range.commonAncestorContainer);
  if (holder?.localName === "pre" && !copyTextOf(content).trim().includes("\n")) return content;
  for (; holder?.matches(SURROUNDINGS); holder = holder.parentElement) {
    const copy = holder.cloneNode() as HTMLElement;
    const first = [...holder.children].find((child) => range.intersectsNode(child));
    if (first && holder.localName === "ol") copy.setAttribute("start", `${numberOf(first)}`);
    copy.append(content);
    content = copy;
  }
  return content;
}

function copyOf(range: Range): Copy {
  const container = inertDocument().createElement("div");
  container.append(withSurroundings(range));
  return {
    text: copyTextOf(container)
      .replace(/\n{3,}/g, "\n\n")
      .trim(),
    html: htmlOf(normaliseNodes(container.childNodes, { keepListMarkers: true })),
  };
}

function hand(copy: Copy, transfer: DataTransfer | null) {
  transfer?.setData("text/plain", copy.text.replaceAll(CARET_HOLD, ""));
  transfer?.setData("text/html", copy.html.replaceAll(CARET_HOLD, ""));
}

/** Puts the selection on the clipboard as text and as HTML. Answers whether there was anything to copy. */
export function copySelection(event: ClipboardEvent, root: HTMLElement): boolean {
  const range = selectedRange(root);
  if (!range || range.collapsed) return false;
  const copy = copyOf(range);
  if (!copy.text) return false;
  const item = itemAround(range.startContainer);
  const isWithinItem = item && root.contains(item) && item === itemAround(range.endContainer);
  event.preventDefault();
  hand(
    isWithinItem && !/<(?:ol|ul|li)\b/.test(copy.html) ? withMarker(item, root, copy) : copy,
    event.clipboardData,
  );
  return true;
}

/** Dragged text goes as it is: a word from a list makes no list where it is put down. */
export function dragSelection(event: DragEvent, root: HTMLElement) {
  const range = selectedRange(root);
  if (range && !range.collapsed && range.intersectsNode(event.target as Node)) {
    hand(copyOf(range), event.dataTransfer);
  }
}
