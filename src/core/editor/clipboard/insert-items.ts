import { createTaskLine, isElement, isList, TASK } from "../../markdown/note-elements";
import { isEmpty } from "../document/blank";
import { blockOf } from "../document/paragraphs";
import { caretTo, keepSelection } from "../document/selection";
import { splitAtCaret } from "../document/split-at-caret";

export const isText = (block: Node | undefined): block is HTMLParagraphElement => block?.nodeName === "P";

const isTask = (block: Node) => isElement(block) && block.matches(TASK);
const contentOf = (item: Element) => (isTask(item) ? (item.lastElementChild ?? item) : item);

function toItem(text: Node, current: HTMLElement) {
  return isTask(current) ? createTaskLine(document, text.childNodes) : blockOf("li", text.childNodes);
}

/**
 * Inserts lines of text and items like the current one as items of their own: a single one could not keep its breaks.
 * Text goes on where the caret stands. Answers whether all the blocks could be such.
 */
export function insertAsItems(current: HTMLElement, blocks: Node[]): boolean {
  const isSuch = isTask(current) ? isTask : isList;
  if (!blocks.every((block) => isText(block) || isSuch(block))) return false;

  const items = blocks.flatMap((block) => {
    if (isText(block)) return toItem(block, current);
    return isList(block) ? [...block.children] : (block as HTMLElement);
  });
  const [before, behind] = splitAtCaret(current);
  const first = isText(blocks[0]) && items.shift();
  if (first) {
    if (isEmpty(before)) contentOf(before).replaceChildren();
    contentOf(before).append(...contentOf(first).childNodes);
  }
  before.after(...items);
  const last = items.at(-1) ?? before;
  caretTo(last, "end");
  if (isEmpty(before)) before.remove();

  if (isEmpty(behind)) {
    contentOf(last).append(...[...behind.children].filter(isList));
    behind.remove();
  } else if (isText(blocks.at(-1))) {
    keepSelection(() => contentOf(behind).prepend(...contentOf(last).childNodes));
    last.remove();
  }
  return true;
}
