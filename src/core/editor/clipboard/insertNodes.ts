import { createTaskLine, isElement, isList, TASK } from "../../markdown/note-elements";
import { codeText } from "../../markdown/write/html-to-note-markdown";
import { isEmpty } from "../document/blank";
import { dropInlineFormats } from "../document/blocks";
import { deleteSelection } from "../document/delete-selection";
import { insertText } from "../document/insert-text";
import { itemToParagraph, type ListTag, toggleList } from "../document/lists";
import { blockOf, splitLines } from "../document/paragraphs";
import {
  caretAfter,
  caretTo,
  currentBlock,
  elementAround,
  keepSelection,
  selectedRange,
} from "../document/selection";
import { splitAtCaret } from "../document/split-at-caret";
import { caretIsAt } from "../document/text";
import { toBlocks, toLines } from "./pasted-blocks";

/** Pasted text has a look of its own, so it stands behind a format that ends at the caret. */
function leaveFormats() {
  for (;;) {
    const format = elementAround(getSelection()?.anchorNode)?.closest<HTMLElement>(
      "b, strong, i, em, s, strike",
    );
    if (!format || !caretIsAt(format, "end")) return;
    caretAfter(format);
  }
}

function insertAtCaret(nodes: Node[]) {
  leaveFormats();
  const fragment = document.createDocumentFragment();
  fragment.append(...nodes);
  // Markdown has neither a link in a link nor any format in code.
  const around = elementAround(getSelection()?.anchorNode);
  if (around?.closest("code")) dropInlineFormats(fragment);
  else if (around?.closest("a")) dropInlineFormats(fragment, "a");
  const last = fragment.lastChild;
  getSelection()?.getRangeAt(0).insertNode(fragment);
  if (last) caretAfter(last);
}

/** Puts blocks between what stands before the caret and what stands behind it. */
function insertBetween(block: HTMLElement, blocks: Node[]) {
  const list = block.localName === "li" ? (block.parentElement?.localName as ListTag) : undefined;
  const next = splitAtCaret(block);
  const behind = list ? itemToParagraph(next) : next;
  behind.before(...blocks);
  if (isEmpty(block)) block.remove();

  const last = blocks.at(-1);
  const endsWithRule = last?.nodeName === "HR";
  if (endsWithRule) caretTo(behind, "start");
  else if (last) caretTo(last, "end");
  if (!isEmpty(behind)) keepSelection(() => list && toggleList([behind], list));
  else if (!endsWithRule) behind.remove();
}

const isText = (block: Node | undefined) => block?.nodeName === "P";
const isTask = (block: Node) => isElement(block) && block.matches(TASK);

/** Lines of text, lists and task lines as items like the one that they are pasted into. */
const toItems = (blocks: Node[], current: HTMLElement) =>
  blocks.flatMap((block) => {
    if (!isText(block)) return isTask(block) ? block : [...block.childNodes];
    return isTask(current) ? createTaskLine(document, block.childNodes) : blockOf("li", block.childNodes);
  }) as HTMLElement[];

const contentOf = (item: HTMLElement) => (isTask(item) ? (item.lastElementChild ?? item) : item);

/** Puts items behind the current one. The first and the last may go on with the text on their side of the caret. */
function insertItems(current: HTMLElement, items: HTMLElement[], joins: { first: boolean; last: boolean }) {
  const next = splitAtCaret(current);
  const first = joins.first ? items.shift() : undefined;
  if (first) {
    if (isEmpty(current)) contentOf(current).replaceChildren();
    contentOf(current).append(...contentOf(first).childNodes);
  }
  current.after(...items);
  const last = items.at(-1) ?? current;
  caretTo(last, "end");
  if (isEmpty(current)) current.remove();

  if (!joins.last && !isEmpty(next)) return;
  const rest = [...contentOf(next).childNodes].filter((node) => isList(node) || !isEmpty(next));
  contentOf(last).append(...rest);
  next.remove();
}

/** Puts pasted nodes in the place of the selection, as far as possible in their own blocks. */
export function insertNodes(root: HTMLElement, nodes: Node[]) {
  const blocks = toBlocks(nodes);
  if (!selectedRange(root)) return root.append(...blocks);
  deleteSelection(root);

  const block = currentBlock(root);
  const isInCell = elementAround(getSelection()?.anchorNode)?.closest("td, th");
  if (block?.localName === "pre") return insertText(root, toLines(blocks).map(codeText).join(""));

  // In a list and among tasks every pasted line is an item of its own: a single one could not keep its breaks.
  const isItem = !isInCell && block?.matches(`li, ${TASK}`);
  const parts = isItem
    ? blocks.flatMap((part) => (isText(part) ? splitLines(part as HTMLElement) : [part]))
    : blocks;
  const [first] = parts;
  if (parts.length === 1 && isText(first)) return insertAtCaret([...(first?.childNodes ?? [])]);
  if (isInCell || (block?.localName === "blockquote" && parts.every(isText)))
    return insertAtCaret(toLines(parts));
  if (!block) return insertAtCaret(parts);

  const canBeItems = parts.every((part) => isText(part) || (isTask(block) ? isTask(part) : isList(part)));
  if (!isItem || !canBeItems) insertBetween(block, parts);
  else insertItems(block, toItems(parts, block), { first: isText(first), last: isText(parts.at(-1)) });
}
