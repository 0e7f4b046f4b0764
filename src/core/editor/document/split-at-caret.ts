import { createTaskLine, TASK } from "../../markdown/note-elements";
import { isEmpty } from "./blank";
import { blockOf } from "./paragraphs";
import { caretIsAt } from "./text";
import { dropEmptyFormats } from "./tidy";

/** Takes what stands between the caret and the end of an element out of it. */
function takeRest(element: Node): Node[] {
  const selection = getSelection();
  const range = document.createRange();
  range.selectNodeContents(element);
  if (selection?.anchorNode) range.setStart(selection.anchorNode, selection.anchorOffset);
  const rest = range.extractContents();
  dropEmptyFormats(rest);
  return [...rest.childNodes];
}

/** Makes two blocks of one. A line that stands behind the caret as a whole stays what it was, with its tick. */
export function splitAtCaret(block: HTMLElement): [before: HTMLElement, behind: HTMLElement] {
  const isTask = block.matches(TASK);
  const another = (nodes: Node[]) =>
    isTask ? createTaskLine(document, blockOf("span", nodes).childNodes) : blockOf(block.localName, nodes);
  if (!isEmpty(block) && caretIsAt(block, "start")) {
    const before = another([]);
    block.before(before);
    return [before, block];
  }
  const behind = another(takeRest(isTask ? (block.lastChild ?? block) : block));
  block.after(behind);
  return [block, behind];
}
