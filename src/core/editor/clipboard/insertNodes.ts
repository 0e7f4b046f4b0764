import { TASK } from "../../markdown/note-elements";
import { codeText } from "../../markdown/write/html-to-note-markdown";
import { isEmpty } from "../document/blank";
import { dropInlineFormats } from "../document/blocks";
import { deleteSelection } from "../document/delete-selection";
import { insertText } from "../document/insert-text";
import { itemToParagraph, type ListTag, toggleList } from "../document/lists";
import { changeBlock, splitLines } from "../document/paragraphs";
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
import { insertAsItems, isText } from "./insert-items";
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

/** Writing does not go on in these, but below them. */
const CLOSED = ["HR", "TABLE"];

/** Puts blocks between what stands before the caret and what stands behind it. */
function insertBetween(block: HTMLElement, blocks: Node[]) {
  const list = block.localName === "li" ? (block.parentElement?.localName as ListTag) : undefined;
  const [before, next] = splitAtCaret(block);
  const behind = list ? itemToParagraph(next) : next;
  behind.before(...blocks);
  if (isEmpty(before)) before.remove();

  const last = blocks.at(-1);
  const isClosed = last && CLOSED.includes(last.nodeName);
  const below = isClosed && isEmpty(behind) ? changeBlock(behind, "p") : behind;
  if (isClosed) caretTo(below, "start");
  else if (last) caretTo(last, "end");
  if (!isEmpty(below)) keepSelection(() => list && toggleList([below], list));
  else if (!isClosed) below.remove();
}

/** Puts pasted nodes in the place of the selection, as far as possible in their own blocks. */
export function insertNodes(root: HTMLElement, nodes: Node[]) {
  const blocks = toBlocks(nodes);
  if (!selectedRange(root)) return root.append(...blocks);
  deleteSelection(root);

  const block = currentBlock(root);
  const isInCell = elementAround(getSelection()?.anchorNode)?.closest("td, th");
  if (block?.localName === "pre") return insertText(root, toLines(blocks).map(codeText).join(""));

  const isItem = !isInCell && block?.matches(`li, ${TASK}`);
  const parts = isItem ? blocks.flatMap((part) => (isText(part) ? splitLines(part) : part)) : blocks;
  const [first] = parts;
  if (parts.length === 1 && isText(first)) return insertAtCaret([...(first?.childNodes ?? [])]);
  const holdsLines = isInCell || (block?.localName === "blockquote" && parts.every(isText));
  if (holdsLines) return insertAtCaret(toLines(parts));
  if (!block) return insertAtCaret(parts);
  if (!isItem || !insertAsItems(block, parts)) insertBetween(block, parts);
}
