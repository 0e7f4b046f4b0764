import { isElement, isList, TASK } from "../../markdown/note-elements";
import { isBlank } from "../document/blank";
import { tidyList } from "../document/lists";
import { blockOf } from "../document/paragraphs";
import { tidyTable } from "../document/tables";

const BLOCK = "p, div, h1, h2, h3, h4, blockquote, pre, hr, ul, ol, table";

const isBlock = (node: Node): node is HTMLElement => isElement(node) && node.matches(BLOCK);
const holdsBlocks = (node: Node) => isElement(node) && node.querySelector(BLOCK) !== null;

/** The content of a quote, an item or a cell as lines: each block in it ends with a break. */
export function toLines(nodes: Iterable<Node>): Node[] {
  const lines: Node[] = [];
  let needsBreak = false;
  for (const node of nodes) {
    const isOwnLine = isBlock(node) || (isElement(node) && node.matches("li, thead, tbody, tr, th, td"));
    const content = isOwnLine || holdsBlocks(node) ? toLines(node.childNodes) : [node];
    if (isOwnLine && content.every(isBlank)) continue;
    if ((needsBreak || isOwnLine) && lines.some((line) => !isBlank(line)))
      lines.push(document.createElement("br"));
    lines.push(...content);
    needsBreak = isOwnLine;
  }
  return lines;
}

function flattenItems(list: HTMLElement): HTMLElement {
  for (const part of [list, ...list.querySelectorAll("ul, ol")]) tidyList(part);
  for (const item of list.querySelectorAll("li")) {
    const nested = [...item.children].filter(isList);
    const own = [...item.childNodes].filter((node) => !isList(node));
    item.replaceChildren(...toLines(own), ...nested);
  }
  return list;
}

function flattenBlock(block: HTMLElement): Node[] {
  if (block.localName === "hr") return [block];
  if (isBlank(block)) return [];
  if (block.matches(TASK) || block.localName === "pre") return [block];
  if (isList(block)) return [flattenItems(block)];
  if (block.localName === "blockquote") return [blockOf("blockquote", toLines(block.childNodes))];
  if (block instanceof HTMLTableElement) {
    tidyTable(block);
    const cells = [...block.querySelectorAll("th, td")];
    // A single column is no table in Markdown.
    if (!block.querySelector("tr > * + *")) return cells.flatMap((cell) => toBlocks(cell.childNodes));
    for (const cell of cells) cell.replaceChildren(...toLines(cell.childNodes));
    return [block];
  }
  if (holdsBlocks(block)) return toBlocks(block.childNodes);
  return [blockOf(block.localName === "div" ? "p" : block.localName, block.childNodes)];
}

/** Pasted nodes as the blocks of a note, one behind the other. */
export function toBlocks(nodes: Iterable<Node>): Node[] {
  const blocks: Node[] = [];
  let run: Node[] = [];
  const endRun = () => {
    if (run.some((node) => !isBlank(node))) blocks.push(blockOf("p", run));
    run = [];
  };
  // What becomes a block leaves its old parent, whose own list of nodes would then skip the next one.
  for (const node of [...nodes]) {
    if (!isBlock(node) && !holdsBlocks(node)) {
      run.push(node);
      continue;
    }
    endRun();
    blocks.push(...(isBlock(node) ? flattenBlock(node) : toBlocks(node.childNodes)));
  }
  endRun();
  return blocks;
}
