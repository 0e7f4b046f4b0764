import { isList } from "../../markdown/note-elements";
import { itemToParagraph, type ListTag, toggleList } from "./lists";
import { changeBlock, splitLines } from "./paragraphs";
import { currentBlock, selectedRange, TEXT_BLOCKS } from "./selection";

/** The block of the document that holds an element, such as the outermost list around an item. */
export function outermostBlock(root: HTMLElement, element: HTMLElement): HTMLElement {
  let block = element;
  while (block.parentElement && block.parentElement !== root) block = block.parentElement;
  return block;
}

/** A block's own content, without the lists that hang under it. */
export function ownRange(block: HTMLElement): Range {
  const range = document.createRange();
  range.selectNodeContents(block);
  const nested = [...block.children].find(isList);
  if (nested) range.setEndBefore(nested);
  return range;
}

/** The blocks that hold selected text. Those inside a table belong to their cell. */
export function selectedBlocks(root: HTMLElement): HTMLElement[] {
  const range = selectedRange(root);
  if (!range) return [];
  const current = currentBlock(root);
  if (range.collapsed) return current && !current.closest("td, th") ? [current] : [];

  const blocks = [...root.querySelectorAll<HTMLElement>(TEXT_BLOCKS)].filter((block) => {
    if (block.closest("td, th") || block.querySelector(`:scope > :is(${TEXT_BLOCKS})`)) return false;
    const own = ownRange(block);
    return (
      range.compareBoundaryPoints(Range.START_TO_END, own) >= 0 &&
      range.compareBoundaryPoints(Range.END_TO_START, own) <= 0
    );
  });
  // A selection of whole lines ends at the beginning of the next one, which is not meant.
  const last = blocks.at(-1);
  if (last && blocks.length > 1) {
    const selected = ownRange(last);
    selected.setEnd(range.endContainer, range.endOffset);
    if (!selected.toString()) blocks.pop();
  }
  return blocks;
}

/** Code and quotes of several lines are one block. */
function join(blocks: HTMLElement[]) {
  const [first, ...others] = blocks;
  for (const block of others) {
    first?.append(document.createElement("br"), ...block.childNodes);
    block.remove();
  }
}

const INLINE_FORMATS = "b, strong, i, em, s, strike, a, code, span:not([data-note-drag-handle])";

/** Takes formats off the text in an element. */
export function dropInlineFormats(element: ParentNode, formats = INLINE_FORMATS) {
  for (const format of element.querySelectorAll(formats)) format.replaceWith(...format.childNodes);
}

/** Puts all that an element holds into a format. */
export function wrapContent(element: HTMLElement, tag: string): HTMLElement {
  const wrapper = document.createElement(tag);
  wrapper.append(...element.childNodes);
  element.append(wrapper);
  return wrapper;
}

/** Blocks that can take any format: items leave their list, and the lines of quotes and code stand alone. */
function toParagraphs(block: HTMLElement): HTMLElement[] {
  if (block.localName === "li") return [itemToParagraph(block)];
  return block.matches("blockquote, pre") ? splitLines(block) : [block];
}

/** Gives the blocks a format, or makes them plain paragraphs when all have it already. */
export function formatBlocks(blocks: HTMLElement[], tag: string): HTMLElement[] {
  const target = blocks.every((block) => block.localName === tag) ? "p" : tag;
  const changed = blocks.flatMap(toParagraphs).map((block) => changeBlock(block, target));
  if (target === "pre" || target === "blockquote") join(changed);
  return changed;
}

export function toggleLists(blocks: HTMLElement[], tag: ListTag) {
  toggleList(
    blocks.flatMap((block) => (block.localName === "li" ? [block] : toParagraphs(block))),
    tag,
  );
}
