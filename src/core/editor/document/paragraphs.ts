import { isElement, isHandle, isList, TASK, taskContent } from "../../markdown/note-elements";

const holdsSomething = (node: Node) =>
  isElement(node) ? !isHandle(node) && !isList(node) : node.textContent !== "";

/** A block with these nodes in it. Without a line of its own it gets a break, or the caret could not stand in it. */
export function blockOf(tag: string, nodes: Iterable<Node>): HTMLElement {
  const block = document.createElement(tag);
  block.append(...nodes);
  if (![...block.childNodes].some(holdsSomething)) block.prepend(document.createElement("br"));
  return block;
}

export const paragraphOf = (nodes: Iterable<Node>) => blockOf("p", nodes);
export const emptyParagraph = () => paragraphOf([]);

/** Gives each run of loose nodes among the parts of a holder a part of its own. */
export function wrapLoose(holder: Element, tag: string, isPart: (node: Node) => boolean) {
  let part: HTMLElement | undefined;
  for (const node of [...holder.childNodes]) {
    if (isPart(node)) {
      part = undefined;
      continue;
    }
    if (!part) {
      part = document.createElement(tag);
      node.before(part);
    }
    part.append(node);
  }
}

/** Puts a block's text into a block of another kind. */
export function changeBlock(block: HTMLElement, tag: string): HTMLElement {
  const changed = blockOf(tag, block.matches(TASK) ? taskContent(block) : [...block.childNodes]);
  block.replaceWith(changed);
  return changed;
}

/** The lines of a quote or of code as paragraphs. */
export function splitLines(block: HTMLElement): HTMLElement[] {
  for (const text of [...block.childNodes].filter((node) => node instanceof Text)) {
    for (let rest = text, end = rest.data.indexOf("\n"); end >= 0; end = rest.data.indexOf("\n")) {
      rest = rest.splitText(end);
      rest.before(document.createElement("br"));
      rest.deleteData(0, 1);
    }
  }
  const lines: Node[][] = [[]];
  for (const node of block.childNodes) {
    if (node.nodeName === "BR") lines.push([]);
    else lines.at(-1)?.push(node);
  }
  if (lines.length > 1 && !lines.at(-1)?.length) lines.pop();
  const paragraphs = lines.map(paragraphOf);
  block.replaceWith(...paragraphs);
  return paragraphs;
}
