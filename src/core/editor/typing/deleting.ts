import { CARET_HOLD, isElement, TASK } from "../../markdown/note-elements";
import { isEmpty } from "../document/blank";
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
  if (before?.localName === "hr") return dropBetween(before);
  if (before?.localName !== "table") return undefined;
  const lastCell = [...before.querySelectorAll("td, th")].at(-1) ?? before;
  return () => {
    if (isEmpty(block)) block.remove();
    caretTo(lastCell, "end");
  };
}
