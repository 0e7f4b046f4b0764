import { createTaskLine, isList, TASK } from "../../markdown/note-elements";
import { codeText } from "../../markdown/write/html-to-note-markdown";
import { dropInlineFormats } from "../document/blocks";
import { insertText } from "../document/insert-text";
import { blockOf } from "../document/paragraphs";
import {
  caretAfter,
  caretTo,
  currentBlock,
  deleteSelection,
  elementAround,
  selectedRange,
} from "../document/selection";
import { caretIsAt, textOf } from "../document/text";
import { takeRest } from "../typing/enter";
import { toBlocks, toLines } from "./pasted-blocks";

function insertAtCaret(nodes: Node[]) {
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

const isEmpty = (block: HTMLElement) =>
  !textOf(block).trim() && !block.querySelector("img, [data-note-attachment-id]");

/** Splits the block at the caret and puts the others between its halves. */
function insertBetween(block: HTMLElement, blocks: Node[]) {
  const rest = caretIsAt(block, "end") ? [] : takeRest(block);
  block.after(...blocks, ...(rest.length ? [blockOf(block.localName, rest)] : []));
  if (isEmpty(block)) block.remove();
  const last = blocks.at(-1);
  if (last) caretTo(last, "end");
}

function insertItems(item: HTMLElement, lists: HTMLElement[]) {
  const items = lists.flatMap((list) => [...list.children]);
  item.after(...items);
  if (isEmpty(item) && !item.querySelector("ul, ol")) item.remove();
  const last = items.at(-1);
  if (last) caretTo(last, "end");
}

/** In a list and among tasks every pasted line is an item of its own: a single one could not keep its breaks. */
function insertAsItems(current: HTMLElement, lines: Node[]) {
  const [first, ...others] = lines;
  insertAtCaret([...(first?.childNodes ?? [])]);
  if (!others.length) return;
  const end = others.at(-1)?.lastChild;
  const isTask = current.matches(TASK);
  const rest = caretIsAt(current, "end") ? [] : takeRest(isTask ? (current.lastChild ?? current) : current);
  const items = others.map((line, index) => {
    const content = [...line.childNodes, ...(index === others.length - 1 ? rest : [])];
    return isTask ? createTaskLine(document, content) : blockOf("li", content);
  });
  current.after(...items);
  // What stood behind the caret still does.
  if (end) caretAfter(end);
}

/** Puts pasted nodes in the place of the selection, as far as possible in their own blocks. */
export function insertNodes(root: HTMLElement, nodes: Node[]) {
  if (!selectedRange(root)) return root.append(...toBlocks(nodes));
  deleteSelection(root);

  const block = currentBlock(root);
  const cell = (block ?? getSelection()?.anchorNode?.parentElement)?.closest("td, th");
  const blocks = toBlocks(nodes);
  const [first] = blocks;
  if (block?.localName === "pre") {
    return insertText(root, toLines(blocks).map(codeText).join(""));
  }
  if (blocks.length === 1 && first?.nodeName === "P") return insertAtCaret([...first.childNodes]);
  if (!block && !cell) return root.append(...blocks);
  if (block?.localName === "li" && blocks.every(isList)) return insertItems(block, blocks);
  if (block?.matches(`li, ${TASK}`) && blocks.every((node) => node.nodeName === "P")) {
    return insertAsItems(block, blocks);
  }
  const holdsLinesOnly = !block || cell || block.matches(`li, blockquote, ${TASK}`);
  if (holdsLinesOnly) insertAtCaret(toLines(blocks));
  else insertBetween(block, blocks);
}
