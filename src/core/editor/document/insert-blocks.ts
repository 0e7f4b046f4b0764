import { createTaskLine } from "../../markdown/note-elements";
import { isEmpty } from "./blank";
import { outermostBlock } from "./blocks";
import { itemToParagraph, splitListAfter } from "./lists";
import { emptyParagraph } from "./paragraphs";
import { caretTo, currentBlock, selectContents } from "./selection";

/** Puts new blocks in the place of an empty block, and behind one that holds text. */
function insertAt(root: HTMLElement, current: HTMLElement, ...blocks: HTMLElement[]) {
  const isItem = current.localName === "li";
  if (isEmpty(current) && isItem) itemToParagraph(current).replaceWith(...blocks);
  else if (isEmpty(current)) current.replaceWith(...blocks);
  else (isItem ? splitListAfter(current) : outermostBlock(root, current)).after(...blocks);
}

export function insertTaskLine(root: HTMLElement, done = false) {
  const current = currentBlock(root);
  if (!current) return;
  const line = createTaskLine(document, ["待办事项"], done);
  insertAt(root, current, line);
  selectContents(line.lastChild ?? line);
}

export function insertRule(root: HTMLElement) {
  const current = currentBlock(root);
  if (!current) return;
  const paragraph = emptyParagraph();
  insertAt(root, current, document.createElement("hr"), paragraph);
  caretTo(paragraph, "start");
}

/** Inserts a small table. Inside a list it goes behind the whole list. */
export function insertTable(root: HTMLElement) {
  const table = document.createElement("table");
  table.className = "cloud-note-table";
  const head = table.createTHead().insertRow();
  const body = table.createTBody();
  for (const column of [1, 2, 3]) {
    const cell = document.createElement("th");
    cell.textContent = `列 ${column}`;
    head.append(cell);
  }
  for (const row of [1, 2]) {
    const cells = body.insertRow();
    for (const column of [1, 2, 3]) cells.insertCell().textContent = `内容 ${row}-${column}`;
  }
  const current = currentBlock(root);
  const list = current?.closest("li") && outermostBlock(root, current);
  if (list) list.after(table, emptyParagraph());
  else if (current) insertAt(root, current, table, emptyParagraph());
  else root.append(table, emptyParagraph());
  if (head.cells[0]) selectContents(head.cells[0]);
}
