const LEVEL = /mso-list:\s*l\d+\s+level(\d+)/;
const MARKER = /mso-list:\s*ignore/i;
const NUMBER = /^\s*[\da-z]{1,4}[.)、]/i;

const styleOf = (element: Element) => element.getAttribute("style") ?? "";

/** Word processors copy lists as paragraphs with a level and a marker. This makes lists of them. */
export function readWordLists(document: Document) {
  let open: HTMLElement[] = [];
  let last: Element | undefined;
  for (const paragraph of document.querySelectorAll("p, h1, h2, h3, h4, h5, h6")) {
    const level = Number(LEVEL.exec(styleOf(paragraph))?.[1] ?? 0);
    if (!level) continue;
    // A list goes on only with the very next paragraph.
    if (!last || paragraph.previousElementSibling !== open[0]) open = [];
    last = paragraph;

    const marker = [...paragraph.querySelectorAll("span")].find((span) => MARKER.test(styleOf(span)));
    const tag = NUMBER.test(marker?.textContent ?? "") ? "ol" : "ul";
    marker?.remove();

    open.length = Math.min(open.length, level);
    if (!open.length || (open.length === level && open.at(-1)?.localName !== tag)) {
      open.length = Math.max(0, Math.min(open.length, level) - 1);
    }
    while (open.length < level) {
      const list = document.createElement(tag);
      const holder = open.at(-1);
      if (holder) (holder.lastElementChild ?? holder).append(list);
      else paragraph.before(list);
      open.push(list);
    }
    const item = document.createElement("li");
    item.append(...paragraph.childNodes);
    open.at(-1)?.append(item);
    paragraph.remove();
  }
}
