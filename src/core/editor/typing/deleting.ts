import { CARET_HOLD, HANDLE, isElement, TASK } from "../../markdown/note-elements";
import { isEmpty } from "../document/blank";
import { outermostBlock } from "../document/blocks";
import { itemToParagraph, outdentItem } from "../document/lists";
import { changeBlock } from "../document/paragraphs";
import { caretTo, currentBlock, keepSelection } from "../document/selection";
import { caretIsAt } from "../document/text";

/** A character that nobody sees must not cost a key press. */
export function dropCaretHold(isBackward: boolean) {
  const { anchorNode: text, anchorOffset = 0, isCollapsed } = getSelection() ?? {};
  const place = isBackward ? anchorOffset - 1 : anchorOffset;
  if (isCollapsed && text instanceof Text && text.data[place] === CARET_HOLD) text.deleteData(place, 1);
}

/** What a deletion between two blocks takes away before it joins them: a rule, or the box of a task. */
function dropBetween(neighbour: Element | null): (() => void) | undefined {
  if (neighbour?.localName === "hr") return () => neighbour.remove();
  if (!isElement(neighbour) || !neighbour.matches(TASK)) return undefined;
  return () => keepSelection(() => void changeBlock(neighbour, "p"));
}

const isLine = (block: Element | null): block is HTMLElement => !!block?.matches("p, h1, h2, h3, h4");

/** Delete at the end of a line. */
export function deleteAtCaret(root: HTMLElement): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || block.parentElement !== root || !caretIsAt(block, "end")) return undefined;
  const next = block.nextElementSibling;
  if (!isLine(block) || !isLine(next)) return dropBetween(next);
  return () => {
    if (isEmpty(block)) {
      block.remove();
      return caretTo(next, "start");
    }
    if (block.lastChild?.nodeName === "BR") block.lastChild.remove();
    caretTo(block, "end");
    block.append(...next.childNodes);
    next.remove();
  };
}

/** Backspace at the beginning of a block first takes its format away, then joins it with the one before. */
export function backspaceAtCaret(root: HTMLElement): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || block.closest("td, th") || !caretIsAt(block, "start")) return undefined;
  if (block.localName === "li") {
    return () => keepSelection(() => outdentItem(block) || itemToParagraph(block));
  }
  if (block.localName !== "p") return () => keepSelection(() => changeBlock(block, "p"));

  const before = block.previousElementSibling;
  return before?.localName === "hr" ? dropBetween(before) : undefined;
}

/** Every deletion beside a table stops there, or takes the empty line. Browsers would take cells, or the whole table. */
export function stopAtTable(root: HTMLElement, isBackward: boolean): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || !caretIsAt(block, isBackward ? "start" : "end")) return undefined;
  const outermost = outermostBlock(root, block);
  const beside = isBackward ? outermost.previousElementSibling : outermost.nextElementSibling;
  const table = beside?.matches(HANDLE) ? beside.nextElementSibling : beside;
  const item = [...outermost.querySelectorAll("li")].at(isBackward ? 0 : -1);
  if (table?.localName !== "table" || (item && item !== block)) return undefined;
  const cell = [...table.querySelectorAll("td, th")].at(isBackward ? -1 : 0) ?? table;
  return () => {
    if (isEmpty(block)) block.remove();
    else if (!isBackward) return;
    caretTo(cell, isBackward ? "end" : "start");
  };
}
