import { CARET_HOLD } from "../../markdown/note-elements";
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

/** Backspace at the beginning of a block first takes its format away, then joins it with the one before. */
export function backspaceAtCaret(root: HTMLElement): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || block.closest("td, th") || !caretIsAt(block, "start")) return undefined;
  if (block.localName === "li") {
    return () => keepSelection(() => outdentItem(block) || itemToParagraph(block));
  }
  if (block.localName !== "p") return () => keepSelection(() => changeBlock(block, "p"));

  const before = block.previousElementSibling;
  if (before?.localName !== "table") return undefined;
  const lastCell = [...before.querySelectorAll("td, th")].at(-1) ?? before;
  return () => {
    if (isEmpty(block)) block.remove();
    caretTo(lastCell, "end");
  };
}
