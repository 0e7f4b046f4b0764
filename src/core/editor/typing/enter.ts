import { TASK } from "../../markdown/note-elements";
import { codeText } from "../../markdown/write/html-to-note-markdown";
import { isEmpty } from "../document/blank";
import { insertBreak } from "../document/insert-text";
import { itemToParagraph, outdentItem } from "../document/lists";
import { blockOf, changeBlock, emptyParagraph } from "../document/paragraphs";
import { caretTo, currentBlock, elementAround } from "../document/selection";
import { splitAtCaret } from "../document/split-at-caret";
import { caretIsAt, textOf } from "../document/text";

function paragraphBehind(block: HTMLElement) {
  const paragraph = emptyParagraph();
  block.after(paragraph);
  caretTo(paragraph, "start");
}

function dropLastBreaks(block: HTMLElement) {
  while (block.lastChild?.nodeName === "BR") block.lastChild.remove();
}

/** Two empty lines at the end of code lead out of it. */
function enterInCode(code: HTMLElement) {
  if (!caretIsAt(code, "end") || !/\n{3}$/.test(codeText(code))) return () => insertBreak(code);
  return () => {
    dropLastBreaks(code);
    paragraphBehind(code);
  };
}

/** A quote goes on with the next line. An empty line at its end leads out of it. */
function enterInQuote(quote: HTMLElement) {
  if (isEmpty(quote)) return () => caretTo(changeBlock(quote, "p"), "start");
  const endsEmpty = quote.lastChild?.nodeName === "BR" && quote.lastChild.previousSibling?.nodeName === "BR";
  if (!endsEmpty || !caretIsAt(quote, "end")) return () => insertBreak(quote);
  return () => {
    dropLastBreaks(quote);
    paragraphBehind(quote);
  };
}

function enterInTask(task: HTMLElement) {
  if (isEmpty(task)) return () => caretTo(changeBlock(task, "p"), "start");
  return () => {
    const [, next] = splitAtCaret(task);
    caretTo(next.lastChild ?? next, "start");
  };
}

function enterInItem(item: HTMLElement) {
  return () => {
    if (isEmpty(item)) {
      if (!outdentItem(item)) caretTo(itemToParagraph(item), "start");
      else caretTo(item, "start");
    } else {
      caretTo(splitAtCaret(item)[1], "start");
    }
  };
}

function ruleFor(block: HTMLElement) {
  return () => {
    const rule = document.createElement("hr");
    block.replaceWith(rule);
    paragraphBehind(rule);
  };
}

/** A fence begins code here as it does in a stored text, where it would take in all that follows. */
function codeFor(block: HTMLElement, language: string) {
  return () => {
    const code = blockOf("pre", []);
    if (language) code.dataset.language = language;
    block.replaceWith(code);
    caretTo(code, "start");
  };
}

/** What Enter does where the browser's own splitting of blocks is not what a writer expects. */
export function enterAtCaret(root: HTMLElement): (() => void) | undefined {
  const cell = elementAround(getSelection()?.anchorNode)?.closest<HTMLElement>("td, th");
  if (cell && root.contains(cell)) return () => insertBreak(cell);
  const block = currentBlock(root);
  if (!block) return undefined;
  if (block.matches(TASK)) return enterInTask(block);
  if (block.localName === "pre") return enterInCode(block);
  if (block.localName === "blockquote") return enterInQuote(block);
  if (block.localName === "li") return enterInItem(block);
  if (textOf(block).trim() === "---" && !block.querySelector("img")) return ruleFor(block);
  const [fence, language = ""] = /^`{3,}([^`]*)$/.exec(textOf(block)) ?? [];
  if (fence && block.localName === "p" && caretIsAt(block, "end")) return codeFor(block, language.trim());
  const isHeading = /^h[1-4]$/.test(block.localName);
  // An empty line above a heading is no heading.
  if (isHeading && textOf(block) && caretIsAt(block, "start")) return () => block.before(emptyParagraph());
  // Inside a text the browser would lose formats that stand in each other.
  return caretIsAt(block, "end") ? undefined : () => caretTo(splitAtCaret(block)[1], "start");
}
