import { CARET_HOLD, CHIP, HANDLE } from "../../markdown/note-elements";
import { completedMarkup, type Markup, unmakesItalics } from "../../markdown/read/markup-in-text";
import { caretTo, elementAround, TEXT_BLOCKS } from "../document/selection";
import type { EditorSession } from "../session";

interface Piece {
  node: Text;
  /** Where it begins in the line. */
  from: number;
}

/** The text between the beginning of the caret's line and the caret. Code and objects hold no markup of their own. */
function readLine(block: HTMLElement, caret: Text, offset: number) {
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element && node.matches(`${HANDLE}, ${CHIP}`)
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT,
  );
  let text = "";
  let pieces: Piece[] = [];
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (node.nodeName === "BR") {
      text = "";
      pieces = [];
    }
    if (!(node instanceof Text)) continue;
    const data = node === caret ? node.data.slice(0, offset) : node.data;
    pieces.push({ node, from: text.length });
    text += elementAround(node)?.closest("code") ? "\ufffc".repeat(data.length) : data;
    if (node === caret) break;
  }
  return { text, pieces };
}

/** Between two nodes its ends belong to the first, so formats that begin there come along whole. */
function rangeOf(pieces: Piece[], start: number, end: number): Range {
  const range = document.createRange();
  const first = pieces.findLast(({ from }) => from < start) ?? pieces[0];
  const last = pieces.findLast(({ from }) => from < end);
  if (first) range.setStart(first.node, start - first.from);
  if (last) range.setEnd(last.node, end - last.from);
  return range;
}

function format(pieces: Piece[], { from, opening, closing, text, tags, href }: Markup) {
  const start = from + opening;
  const end = start + text.length;
  const [before, inside, behind] = [
    rangeOf(pieces, from, start),
    rangeOf(pieces, start, end),
    rangeOf(pieces, end, end + closing),
  ];
  behind.deleteContents();
  let content: Node = inside.extractContents();
  for (const tag of tags.toReversed()) {
    const element = document.createElement(tag);
    if (element instanceof HTMLAnchorElement) element.href = href;
    element.append(content);
    content = element;
  }
  // What is typed next stands outside.
  const next = document.createTextNode(CARET_HOLD);
  inside.insertNode(content);
  inside.collapse(false);
  inside.insertNode(next);
  before.deleteContents();
  caretTo(next, "end");
}

/** Text behind stars that have ended no italics after all: they come back. */
export function typeBehindStars(next: string | null): (() => void) | undefined {
  const hold = getSelection()?.anchorNode;
  if (!next || !(hold instanceof Text) || hold.data !== CARET_HOLD) return undefined;
  const italics = hold.previousSibling;
  if (!(italics instanceof HTMLElement) || italics.localName !== "em") return undefined;
  if (!unmakesItalics(italics.textContent, next)) return undefined;
  return () => {
    hold.data = `*${next}`;
    italics.replaceWith("*", ...italics.childNodes);
    caretTo(hold, "end");
  };
}

/** The character that held the place outside of a format has done its work once text stands there. */
export function dropUsedHold() {
  const { anchorNode: text, anchorOffset = 0 } = getSelection() ?? {};
  if (text instanceof Text && text.data.startsWith(CARET_HOLD) && anchorOffset > 1) text.deleteData(0, 1);
}

/** Formats the text whose closing sign was just typed. */
export function formatTyped(session: EditorSession) {
  const { anchorNode: caret, anchorOffset = 0, isCollapsed } = getSelection() ?? {};
  const block = elementAround(caret)?.closest<HTMLElement>(`${TEXT_BLOCKS}, td, th`);
  if (!isCollapsed || !(caret instanceof Text) || !block || caret.parentElement?.closest("pre, code")) return;
  const { text, pieces } = readLine(block, caret, anchorOffset);
  const markup = completedMarkup(text + caret.data.slice(anchorOffset), text.length);
  if (markup) session.change(() => format(pieces, markup));
}
