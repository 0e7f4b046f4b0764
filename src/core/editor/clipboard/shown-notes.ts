/**
 * The views that show notes draw each item of a list as a row with its marker, and links between notes as buttons. Here
 * they become lists and text again.
 */
export function readShownNotes(document: Document) {
  for (const link of document.querySelectorAll("[data-note-link-id]")) link.replaceWith(...link.childNodes);
  for (const row of document.querySelectorAll<HTMLElement>("[data-note-list-item]")) {
    const tag = row.dataset.noteListItem === "ordered" ? "ol" : "ul";
    const marker = row.firstElementChild;
    marker?.remove();
    const item = document.createElement("li");
    item.append(...row.childNodes);
    // A row ends its line by itself.
    for (const lineEnd of [row.previousSibling, row.nextSibling])
      if (lineEnd?.nodeName === "BR") lineEnd.remove();
    const above = row.previousSibling;
    if (above instanceof HTMLElement && above.localName === tag) {
      above.append(item);
      row.remove();
      continue;
    }
    const list = document.createElement(tag);
    const number = Number.parseInt(marker?.textContent ?? "", 10);
    if (number) list.setAttribute("start", String(number));
    list.append(item);
    row.replaceWith(list);
  }
}
