import { isGrey } from "../../markdown/colors";
import { CHIP, HANDLE, isElement, isList, TASK, taskContent } from "../../markdown/note-elements";
import { changeBlock, emptyParagraph } from "./paragraphs";

/** Text that the browser joined or moved keeps its old look in inline styles. Notes know only the two colours. */
function tidyStyles(root: HTMLElement) {
  for (const element of root.querySelectorAll<HTMLElement>("[style]")) {
    const { color } = element.style;
    const backgroundColor = isGrey(element.style.backgroundColor) ? "" : element.style.backgroundColor;
    element.removeAttribute("style");
    if (!color && !backgroundColor) continue;
    let colored = element;
    if (element.localName !== "span") {
      colored = document.createElement("span");
      colored.append(...element.childNodes);
      element.append(colored);
    }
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

/** Splitting and deleting leave formats around nothing, and blocks too flat for the caret. */
function tidyEmpties(root: HTMLElement) {
  const isEmpty = (element: Element) => !element.textContent && !element.querySelector("br, img");
  for (const format of root.querySelectorAll("b, strong, i, em, s, strike, a, code")) {
    if (isEmpty(format)) format.remove();
  }
  for (const block of root.querySelectorAll(
    `p, h1, h2, h3, h4, blockquote, pre, li, th, td, ${TASK} > span`,
  )) {
    // The browser deletes whole lists at an item that has no line of its own.
    const hasLine = !isEmpty(block) && !isList(block.firstChild);
    if (!hasLine) block.prepend(document.createElement("br"));
  }
}

/** A Markdown table has no place for cells beyond its head. */
function tidyTables(root: HTMLElement) {
  for (const { rows } of root.querySelectorAll("table")) {
    const width = Math.max(...[...rows].map(({ cells }) => cells.length));
    for (const row of rows) {
      while (row.cells.length < width) row.append(document.createElement(row.cells[0]?.localName ?? "td"));
    }
  }
}

/** Text that stands in no block gets a paragraph. */
function wrapLooseText(root: HTMLElement) {
  let paragraph: HTMLElement | undefined;
  for (const node of [...root.childNodes]) {
    const standsAlone =
      isElement(node) && !/^(?:br|b|strong|i|em|s|strike|del|span|a|code)$/.test(node.localName);
    if (standsAlone || (isElement(node) && node.matches(`${CHIP}, ${HANDLE}`))) {
      paragraph = undefined;
      continue;
    }
    if (!paragraph) {
      paragraph = document.createElement("p");
      node.before(paragraph);
    }
    paragraph.append(node);
  }
  if (!root.firstChild) root.append(emptyParagraph());
}

/** Brings what the browser's own editing leaves behind back into the elements of a note. */
export function tidy(root: HTMLElement) {
  tidyStyles(root);
  tidyTasks(root);
  tidyTables(root);
  wrapLooseText(root);
  tidyEmpties(root);
}
