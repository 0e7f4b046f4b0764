import { CHIP, HANDLE, TASK } from "../../markdown/note-elements";
import { levelOf } from "../headings/folding";

const TOP_LEVEL = `p, h1, h2, h3, h4, blockquote, pre, hr, img, table, ${CHIP}, ${TASK}`;
const OUTSIDE = "hr, img, table";

function createHandle(title: string, isOutside: boolean): HTMLElement {
  const handle = document.createElement("span");
  handle.contentEditable = "false";
  handle.draggable = true;
  handle.dataset.noteDragHandle = "true";
  handle.title = title;
  handle.textContent = "⠿";
  if (isOutside) handle.dataset.noteDragFor = "next";
  else handle.ariaLabel = "拖动内容块";
  return handle;
}

const isHandleFor = (node: Element | null, outside: boolean) =>
  node?.matches(HANDLE) && node.hasAttribute("data-note-drag-for") === outside;

function giveHandle(block: HTMLElement) {
  const title = levelOf(block) ? "拖动标题及其下属内容" : "拖动此行内容块";
  block.title = title;
  const isOutside = block.matches(OUTSIDE);
  if (isOutside) {
    if (!isHandleFor(block.previousElementSibling, true)) block.before(createHandle(title, true));
    return;
  }
  // Joined blocks bring their handles along.
  const [first, ...others] = [...block.children].filter((child) => child.matches(HANDLE));
  for (const handle of others) handle.remove();
  if (first && first === block.firstChild) first.setAttribute("title", title);
  else block.prepend(first ?? createHandle(title, false));
}

/** The blocks that can be moved: those of the document and the items of its own lists. */
const blocksOf = (root: HTMLElement) =>
  [...root.children]
    .flatMap((child) => (/^[uo]l$/.test(child.localName) ? [...child.children] : [child]))
    .filter((block): block is HTMLElement => block.matches(`li, ${TOP_LEVEL}`));

/** Marks the document's blocks and gives them handles to drag them by, or takes the handles away. */
export function markBlocks(root: HTMLElement, dragging: boolean) {
  if (!dragging) for (const handle of root.querySelectorAll(HANDLE)) handle.remove();
  for (const block of blocksOf(root)) {
    if (block.dataset.noteBlock !== "true") {
      block.dataset.noteBlock = "true";
      block.draggable = false;
    }
    if (dragging) giveHandle(block);
  }
}
