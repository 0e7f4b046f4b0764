import { normaliseNodes } from "../../markdown/normalise/normaliseNodes";
import { readWordLists } from "./wordLists";

const CONTAINERS =
  "section, article, header, footer, main, aside, nav, figure, figcaption, address, center, dl, dt, dd, details, summary, fieldset";

const LINE_END_IN_CHINESE =
  /(?<=[\p{Script=Han}，。、；：！？）》”])[ \t]*\r?\n[ \t]*(?=[\p{Script=Han}（《“])/gu;

function renameElement(element: Element, tag: string) {
  const renamed = element.ownerDocument.createElement(tag);
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}

/** Line ends and runs of spaces in a page's source are no text, except where the page shows them. */
function collapseSpaces(document: Document) {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (
      !text.parentElement?.closest("pre, textarea, [style*='white-space: pre'], [style*='white-space:pre']")
    ) {
      text.data = text.data.replace(LINE_END_IN_CHINESE, "").replace(/[ \t\r\n\f]+/g, " ");
    }
  }
}

/** Black on white is the look of the page that was copied, not a choice. It would be unreadable on another. */
function dropPageColors(document: Document) {
  for (const { style } of document.querySelectorAll<HTMLElement>("[style]")) {
    for (const property of ["color", "background-color"]) {
      const [red = 0, green = 0, blue = 0] =
        style.getPropertyValue(property).match(/\d+/g)?.map(Number) ?? [];
      if (Math.max(red, green, blue) - Math.min(red, green, blue) < 24) style.removeProperty(property);
    }
  }
}

/** Copied HTML of any origin as nodes that a note may hold. */
export function readForeignHtml(html: string): Node[] {
  const foreign = new DOMParser().parseFromString(html, "text/html");
  readWordLists(foreign);
  collapseSpaces(foreign);
  dropPageColors(foreign);
  for (const foot of foreign.querySelectorAll("tfoot")) renameElement(foot, "tbody");
  for (const caption of foreign.querySelectorAll("table > caption")) {
    caption.parentElement?.before(caption);
    renameElement(caption, "p");
  }
  for (const container of foreign.querySelectorAll(CONTAINERS)) renameElement(container, "div");
  return normaliseNodes(foreign.body.childNodes);
}
