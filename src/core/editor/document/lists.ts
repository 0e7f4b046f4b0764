import { isList } from "../../markdown/note-elements";
import { dropBlankTexts, isBlank } from "./blank";
import { blockOf, changeBlock, paragraphOf, wrapLoose } from "./paragraphs";

export type ListTag = "ul" | "ol";

function itemsAfter(item: HTMLElement): Element[] {
  const items = [...(item.parentElement?.children ?? [])];
  return items.slice(items.indexOf(item) + 1);
}

function nestedListOf(item: Element, tag: string): Element {
  const nested = [...item.children].findLast(isList);
  if (nested) return nested;
  const list = document.createElement(tag);
  item.append(list);
  return list;
}

/** Hangs an item under the one before it. The first item of a list has nothing to hang on. */
export function indentItem(item: HTMLElement) {
  const before = item.previousElementSibling;
  if (!before) return;
  item.removeAttribute("value");
  nestedListOf(before, item.parentElement?.localName ?? "ul").append(item);
}

/** Moves an item out to the level of the item that holds it. What stood below it becomes its own. */
export function outdentItem(item: HTMLElement): boolean {
  const list = item.parentElement;
  const holder = list?.parentElement;
  if (!list || holder?.localName !== "li") return false;
  const following = itemsAfter(item);
  if (following.length) nestedListOf(item, list.localName).append(...following);
  item.removeAttribute("value");
  holder.after(item);
  if (!list.childElementCount) list.remove();
  return true;
}

/** Takes an item out of its list as a paragraph, with the rest of the list behind it. */
export function itemToParagraph(item: HTMLElement): HTMLElement {
  while (outdentItem(item));
  const nested = [...item.children].filter(isList);
  const following = itemsAfter(item);
  const list = item.parentElement;
  const paragraph = paragraphOf([...item.childNodes].filter((node) => !isList(node)));
  const rest = following.length ? [blockOf(list?.localName ?? "ul", following)] : [];
  list?.after(paragraph, ...nested, ...rest);
  item.remove();
  if (!list?.childElementCount) list?.remove();
  return paragraph;
}

/** An item holds its text before its lists. Text behind them becomes an item of its own. */
function splitBehindLists(item: Element) {
  const nodes = [...item.childNodes];
  const list = nodes.findIndex(isList);
  const behind = nodes.findIndex(
    (node, place) => list >= 0 && place > list && !isList(node) && !isBlank(node),
  );
  if (behind < 0) return;
  const next = blockOf("li", nodes.slice(behind));
  item.after(next);
  splitBehindLists(next);
}

/** Makes items of what stands loose in a list, and hangs a list among the items under the one before it. */
export function tidyList(list: Element) {
  dropBlankTexts(list);
  wrapLoose(list, "li", (node) => isList(node) || node.nodeName === "LI");
  for (const nested of [...list.children].filter(isList)) {
    const item = nested.previousElementSibling;
    if (item) item.append(nested);
    else nested.replaceWith(...nested.childNodes);
  }
  for (const item of [...list.children]) splitBehindLists(item);
  if (!list.firstChild) list.remove();
}

/** Ends a list behind the item, whose deeper items stay with it, and gives the list that ends there. */
export function splitListAfter(item: HTMLElement): HTMLElement {
  let outermost = item;
  for (let holder = item.parentElement?.closest("li"); holder; holder = holder.parentElement?.closest("li")) {
    outermost = holder;
  }
  const list = outermost.parentElement ?? outermost;
  const following = itemsAfter(outermost);
  if (following.length) list.after(blockOf(list.localName, following));
  return list;
}

/** Makes a block an item, in the list before or after it when that is of the same kind. */
function blockToItem(block: HTMLElement, tag: ListTag) {
  const item = changeBlock(block, "li");
  const { previousElementSibling: before, nextElementSibling: after } = item;
  if (before?.localName === tag) {
    before.append(item);
    if (after?.localName === tag) {
      before.append(...after.childNodes);
      after.remove();
    }
  } else if (after?.localName === tag) {
    after.prepend(item);
  } else {
    const list = document.createElement(tag);
    item.replaceWith(list);
    list.append(item);
  }
}

/** Makes the blocks a list of this kind, or paragraphs when they are such a list already. */
export function toggleList(blocks: HTMLElement[], tag: ListTag) {
  const isSuch = (block: HTMLElement) => block.localName === "li" && block.parentElement?.localName === tag;
  if (blocks.every(isSuch)) {
    for (const item of blocks) itemToParagraph(item);
    return;
  }
  for (const block of blocks) {
    if (block.localName !== "li") blockToItem(block, tag);
    else if (block.parentElement && !isSuch(block)) changeBlock(block.parentElement, tag);
  }
}
