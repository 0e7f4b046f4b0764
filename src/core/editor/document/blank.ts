import { isElement, isList } from "../../markdown/note-elements";

/** Whether a node shows nothing: no text, no image and no file. */
export const isBlank = (node: Node) =>
  !node.textContent?.trim() && !(isElement(node) && (node.matches("img") || node.querySelector("img")));

/** Whether a block holds nothing of its own. Lists may hang under it. */
export const isEmpty = (block: Element) =>
  [...block.childNodes].every((node) => isList(node) || isBlank(node));

/** Blanks between items or cells come from the source of a page. A caret in them would write text that is not saved. */
export function dropBlankTexts(holder: Element) {
  for (const node of [...holder.childNodes]) if (node instanceof Text && isBlank(node)) node.remove();
}
