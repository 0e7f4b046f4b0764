import { createTaskLine, TASK } from "../../markdown/note-elements";
import { blockOf } from "./paragraphs";

/** Takes what stands between the caret and the end of an element out of it. */
function takeRest(element: Node): Node[] {
  const selection = getSelection();
  const range = document.createRange();
  range.selectNodeContents(element);
  if (selection?.anchorNode) range.setStart(selection.anchorNode, selection.anchorOffset);
  return [...range.extractContents().childNodes];
}

/** Makes two blocks of one and gives the second, which holds what stood behind the caret. */
export function splitAtCaret(block: HTMLElement): HTMLElement {
  const next = block.matches(TASK)
    ? createTaskLine(document, blockOf("span", takeRest(block.lastChild ?? block)).childNodes)
    : blockOf(block.localName, takeRest(block));
  block.after(next);
  return next;
}
