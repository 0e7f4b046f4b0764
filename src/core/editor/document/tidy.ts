import { CHIP, HANDLE, isElement, TASK, taskContent } from "../../markdown/noteElements";
import { changeBlock, emptyParagraph } from "./paragraphs";

/** Text that the browser joined or moved keeps its old look in inline styles. Notes know only the two colours. */
function tidyStyles(root: HTMLElement) {
  for (const element of root.querySelectorAll<HTMLElement>("[style]")) {
    const { color, backgroundColor } = element.style;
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
  wrapLooseText(root);
}
