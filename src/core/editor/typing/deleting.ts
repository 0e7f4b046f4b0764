import { CARET_HOLD, CHIP } from "../../markdown/note-elements";
import { itemToParagraph, outdentItem } from "../document/lists";
import { changeBlock, emptyParagraph } from "../document/paragraphs";
import {
  caretTo,
  currentBlock,
  keepSelection,
  selectedRange,
  selectsSeveralBlocks,
} from "../document/selection";
import { caretIsAt, textOf } from "../document/text";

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
    if (!textOf(block) && !block.querySelector(`img, ${CHIP}`)) block.remove();
    caretTo(lastCell, "end");
  };
}

/** Empties a document of which everything is selected, so that no heading or list is left over. */
export function clearWhole(root: HTMLElement): (() => void) | undefined {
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
