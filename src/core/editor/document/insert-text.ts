import { deleteSelection } from "./delete-selection";
import { caretAfter, select, selectedRange } from "./selection";
import { caretIsAt, endedFormat } from "./text";

function endOf(root: HTMLElement): Range {
  const range = document.createRange();
  range.selectNodeContents(root);
  range.collapse(false);
  return range;
}

/** Puts plain text in the place of the selection, with a break for each of its line ends. */
export function insertText(root: HTMLElement, text: string) {
  deleteSelection(root);
  const range = selectedRange(root) ?? endOf(root);
  const nodes = text
    .replace(/\r\n?/g, "\n")
    .split("\n")
    .flatMap((line, index) => [
      ...(index > 0 ? [document.createElement("br")] : []),
      ...(line ? [document.createTextNode(line)] : []),
    ]);
  const last = nodes.at(-1);
  const fragment = document.createDocumentFragment();
  fragment.append(...nodes);
  range.insertNode(fragment);
  if (last) caretAfter(last);
  else select(range);
}

/** Begins a new line inside the block of the caret. */
export function insertBreak(block: HTMLElement) {
  const isAtEnd = caretIsAt(block, "end");
  // The new line belongs to neither a link nor a piece of code that ends here.
  const format = endedFormat(block);
  if (format) caretAfter(format);
  const range = getSelection()?.getRangeAt(0);
  const lineBreak = document.createElement("br");
  range?.insertNode(lineBreak);
  // Without what is left of a text that ended here.
  block.normalize();
  // The last break of a block only makes room, so a new last line takes two.
  if (isAtEnd && lineBreak.nextSibling?.nodeName !== "BR") lineBreak.after(document.createElement("br"));
  caretAfter(lineBreak);
}
