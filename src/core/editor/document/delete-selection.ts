import { isFirefox } from "../../isFirefox";
import { CARET_HOLD, CHIP, HANDLE, TASK } from "../../markdown/note-elements";
import { ownRange } from "./blocks";
import { emptyParagraph } from "./paragraphs";
import {
  avoidTaskBox,
  blocksAtEnds,
  caretTo,
  keepSelection,
  selectedRange,
  selectsSeveralBlocks,
  TEXT_BLOCKS,
} from "./selection";
import { caretIsAt } from "./text";
import { tidy } from "./tidy";

/** Empties a document of which everything is selected, so that no heading or list is left over. */
function clearWhole(root: HTMLElement): (() => void) | undefined {
  const range = selectedRange(root);
  if (!range || !selectsSeveralBlocks(root)) return undefined;
  const before = document.createRange();
  before.selectNodeContents(root);
  const after = before.cloneRange();
  before.setEnd(range.startContainer, range.startOffset);
  after.setStart(range.endContainer, range.endOffset);
  const objects = [...root.querySelectorAll(`img, hr, ${CHIP}`)];
  const isEmpty = (rest: Range) =>
    !rest.toString().replaceAll("⠿", "") && !objects.some((element) => rest.intersectsNode(element));
  if (!isEmpty(before) || !isEmpty(after)) return undefined;
  return () => {
    const paragraph = emptyParagraph();
    root.replaceChildren(paragraph);
    caretTo(paragraph, "start");
  };
}

/**
 * Readies the document for a deletion by the browser. It would take a drag handle for text, and code that reaches to
 * the end of its line loses its format when that line is moved.
 */
export function prepareDeleting(root: HTMLElement) {
  for (const handle of root.querySelectorAll(HANDLE)) handle.remove();
  root.normalize();
  for (const code of root.querySelectorAll<HTMLElement>("code")) {
    const isAtLineEnd = !code.nextSibling || code.nextSibling.nodeName === "BR";
    if (isAtLineEnd && !caretIsAt(code, "end")) code.after(CARET_HOLD);
  }
}

/**
 * Readies a line for being joined to the one above. Into a block of another kind Firefox takes it only up to its first
 * format, unless a single element holds it all.
 */
export function holdLine(block: HTMLElement) {
  if (!isFirefox() || block.matches(TASK)) return;
  keepSelection(() => ownRange(block).surroundContents(document.createElement("span")));
}

/** Readies the two lines in which a selection begins and ends, and of which its deletion makes one. */
function holdEnds(root: HTMLElement, range: Range) {
  const [first, last] = blocksAtEnds(range);
  if (!isFirefox() || !first || !last || first === last) return;
  if ([first, last].some((block) => block === root || block.matches("td, th"))) return;
  if (first.localName !== last.localName) holdLine(last);
  // An item that is selected from its very beginning would vanish with all that has just been joined to it.
  const staysWhole = first.parentElement === last.parentElement || last.matches("li:last-child");
  if (first.matches("li ~ li") && !staysWhole)
    keepSelection(() => first.prepend(document.createElement("wbr")));
}

/** Takes the selected text out. The browser keeps the look of each block and tears task lines apart. */
export function deleteSelection(root: HTMLElement) {
  avoidTaskBox();
  const range = selectedRange(root);
  if (!range || range.collapsed) return;
  const clear = clearWhole(root);
  if (clear) return clear();

  prepareDeleting(root);
  const holdsSomething =
    range.toString() || range.cloneContents().querySelector(`${TEXT_BLOCKS}, br, hr, img`);
  // With a selection that holds nothing the browser would delete the character before it.
  if (holdsSomething) {
    holdEnds(root, range);
    document.execCommand("delete");
  } else {
    getSelection()?.collapseToStart();
  }
  keepSelection(() => tidy(root));
  // It held an item's beginning.
  root.querySelector("wbr")?.remove();
}
