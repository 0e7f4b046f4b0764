import { isGrey } from "../../markdown/colors";
import { CARET_HOLD, CHIP, HANDLE, isElement, isList, TASK, taskContent } from "../../markdown/note-elements";
import { wrapContent } from "./blocks";
import { tidyCodeBlock, tidyLinksAndCode } from "./code";
import { tidyList } from "./lists";
import { changeBlock, emptyParagraph, wrapLoose } from "./paragraphs";
import { tidyTable } from "./tables";

/** Text that the browser joined or moved keeps its old look in inline styles. Notes know only the two colours. */
function tidyStyles(root: HTMLElement) {
  for (const element of root.querySelectorAll<HTMLElement>("[style]")) {
    const { color, fontWeight, fontStyle } = element.style;
    const backgroundColor = isGrey(element.style.backgroundColor) ? "" : element.style.backgroundColor;
    element.removeAttribute("style");
    // A format of the text by its name; the look of a heading would come as a number.
    if (fontWeight === "bold") wrapContent(element, "strong");
    if (fontStyle === "italic") wrapContent(element, "em");
    if (!color && !backgroundColor) continue;
    const colored = element.localName === "span" ? element : wrapContent(element, "span");
    if (color) colored.style.color = color;
    if (backgroundColor) colored.style.backgroundColor = backgroundColor;
  }
  for (const element of root.querySelectorAll("span, font, u")) {
    const isNeeded =
      element.localName === "span" && (element.attributes.length || element.parentElement?.matches(TASK));
    if (!isNeeded) element.replaceWith(...element.childNodes);
  }
}

/** Joining a task line with another block tears its box and its text apart. */
function tidyTasks(root: HTMLElement) {
  for (const task of root.querySelectorAll<HTMLElement>(TASK)) {
    const [box, ...others] = task.querySelectorAll("input");
    for (const other of others) other.remove();
    if (!box) changeBlock(task, "p");
    else if (task.querySelector(":scope > span:not([class])") === null || task.childNodes.length > 2) {
      const text = document.createElement("span");
      text.append(...taskContent(task));
      task.replaceChildren(...task.querySelectorAll(HANDLE), box, text);
    }
  }
  for (const box of root.querySelectorAll("input")) if (!box.closest(TASK)) box.remove();
}

/** What kept the caret or a deletion outside of a format has done its work. */
function dropCaretHolds(root: HTMLElement) {
  const caret = getSelection()?.anchorNode;
  for (const { nextSibling: hold } of root.querySelectorAll("strong, em, s, a, code")) {
    if (hold instanceof Text && hold.data === CARET_HOLD && hold !== caret) hold.remove();
  }
}

const holdsNothing = (element: Element) => !element.textContent && !element.querySelector("br, img");

/** Splitting and deleting leave formats around nothing. */
export function dropEmptyFormats(root: ParentNode) {
  for (const format of root.querySelectorAll("b, strong, i, em, s, strike, a, code")) {
    if (holdsNothing(format)) format.remove();
  }
}

/** They also leave blocks that are too flat for the caret. */
function tidyEmpties(root: HTMLElement) {
  dropEmptyFormats(root);
  for (const block of root.querySelectorAll(
    `p, h1, h2, h3, h4, blockquote, pre, li, th, td, ${TASK} > span`,
  )) {
    // The browser deletes whole lists at an item that has no line of its own.
    const hasLine = !holdsNothing(block) && !isList(block.firstChild);
    if (!hasLine) block.prepend(document.createElement("br"));
  }
}

/** Text that stands in no block gets a paragraph. */
function tidyLooseText(root: HTMLElement) {
  wrapLoose(root, "p", (node) => {
    if (!isElement(node)) return false;
    return (
      !/^(?:br|b|strong|i|em|s|strike|del|span|a|code)$/.test(node.localName) ||
      node.matches(`${CHIP}, ${HANDLE}`)
    );
  });
  if (!root.firstChild) root.append(emptyParagraph());
}

/** Brings what the browser's own editing leaves behind back into the elements of a note. */
export function tidy(root: HTMLElement) {
  tidyStyles(root);
  tidyTasks(root);
  for (const code of root.querySelectorAll<HTMLElement>("pre")) tidyCodeBlock(code);
  tidyLinksAndCode(root);
  for (const list of root.querySelectorAll("ul, ol")) tidyList(list);
  for (const table of root.querySelectorAll("table")) tidyTable(table);
  tidyLooseText(root);
  dropCaretHolds(root);
  tidyEmpties(root);
}
