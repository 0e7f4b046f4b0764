/*
 * Bridges the wait for an upload: a copy of the selection is kept, and the finished element is
 * placed by it, or at the end if it no longer fits.
 */
import { caretAfter, elementAround, select, selectedRange } from "../document/selection";

const BLOCKS = "li, p, h1, h2, h3, h4, blockquote, pre";

export const savedSelection = (root: HTMLElement) => selectedRange(root)?.cloneRange();

/** Places an image or a chip where the selection stood when its upload began. */
export function placeElement(root: HTMLElement, element: HTMLElement, range: Range | undefined) {
  const isUsable = range && root.contains(range.startContainer) && root.contains(range.endContainer);
  const block = elementAround(range?.startContainer)?.closest(BLOCKS);
  const holder = block && root.contains(block) ? block : undefined;

  // Blocks other than list items are not split: the element follows them, and selected text stays.
  if (holder && holder.localName !== "li") {
    holder.after(element);
    return;
  }
  // Without a range inside the document, nothing may be deleted.
  if (!isUsable) {
    if (holder) holder.append(document.createElement("br"), element);
    else root.append(element);
    return;
  }
  range.deleteContents();
  range.insertNode(element);
  if (holder) element.before(document.createElement("br"));
  select(range);
  caretAfter(element);
}
