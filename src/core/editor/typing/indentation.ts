import { formatBlocks, selectedBlocks } from "../document/blocks";
import { insertText } from "../document/insert-text";
import { indentItem, itemToParagraph, outdentItem } from "../document/lists";
import { blockOf } from "../document/paragraphs";
import { caretTo, elementAround, keepSelection, selectContents, selectedRange } from "../document/selection";

const CODE_INDENT = "  ";

/** Goes to the next cell of a table and makes a row behind the last one. */
function moveToCell(cell: HTMLTableCellElement, step: 1 | -1) {
  const table = cell.closest("table");
  const cells = [...(table?.querySelectorAll("th, td") ?? [])];
  const target = cells[cells.indexOf(cell) + step];
  if (target) return selectContents(target);
  if (step < 0) return;
  const row = document.createElement("tr");
  row.append(...[...(cell.parentElement?.children ?? [])].map(() => blockOf("td", [])));
  (table?.tBodies[0] ?? table?.createTBody())?.append(row);
  if (row.firstChild) caretTo(row.firstChild, "start");
}

/** What Tab does: lists nest, paragraphs become quotes, tables go on to the next cell. */
export function indentSelection(root: HTMLElement, outward: boolean): (() => void) | undefined {
  const range = selectedRange(root);
  const cell = elementAround(range?.startContainer)?.closest<HTMLTableCellElement>("td, th");
  if (cell && root.contains(cell)) return () => moveToCell(cell, outward ? -1 : 1);

  const blocks = selectedBlocks(root);
  if (blocks.some((block) => block.localName === "pre")) {
    // Over a selection the blanks would take the place of the code.
    return outward || !range?.collapsed ? undefined : () => insertText(root, CODE_INDENT);
  }
  const items = blocks.filter((block) => block.localName === "li");
  if (items.length) {
    // Deeper items move along with the one that holds them.
    const outermost = items.filter((item) => !items.some((other) => other !== item && other.contains(item)));
    return () =>
      keepSelection(() => {
        for (const item of outward ? outermost.reverse() : outermost) {
          if (!outward) indentItem(item);
          else if (!outdentItem(item)) itemToParagraph(item);
        }
      });
  }
  const [from, to] = outward ? ["blockquote", "p"] : ["p", "blockquote"];
  if (!blocks.length || !blocks.every((block) => block.localName === from)) return undefined;
  return () => keepSelection(() => void formatBlocks(blocks, to));
}
