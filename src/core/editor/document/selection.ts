import { isElement } from "../../markdown/noteElements";

const BLOCKS = "p, div, h1, h2, h3, h4, blockquote, pre, li";

/** The nearest block around the start of the selection. */
export function currentBlock(root: HTMLElement): HTMLElement | undefined {
  const anchor = getSelection()?.anchorNode;
  const element = isElement(anchor) ? anchor : anchor?.parentElement;
  const block = element?.closest<HTMLElement>(BLOCKS);
  return block && block !== root && root.contains(block) ? block : undefined;
}

/** The selected range when both its ends stand in the document. */
export function selectedRange(root: HTMLElement): Range | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  return root.contains(range.startContainer) && root.contains(range.endContainer) ? range : undefined;
}

export function select(range: Range) {
  const selection = getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}

export function selectContents(element: Node) {
  const range = document.createRange();
  range.selectNodeContents(element);
  select(range);
}

export function caretTo(element: Node, edge: "start" | "end") {
  const range = document.createRange();
  range.selectNodeContents(element);
  range.collapse(edge === "start");
  select(range);
}

export function caretAfter(node: Node) {
  const range = document.createRange();
  range.setStartAfter(node);
  select(range);
}

const indexOf = (node: Node) => [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode);

/** Remembers a point by the node beside it, so that it is found again after that node has moved. */
function hold(container: Node, offset: number): () => [Node, number] {
  if (!isElement(container)) return () => [container, Math.min(offset, container.textContent?.length ?? 0)];
  const next = container.childNodes[offset];
  if (next) return () => [next.parentNode ?? next, indexOf(next)];
  const last = container.lastChild;
  return last ? () => [last.parentNode ?? last, indexOf(last) + 1] : () => [container, 0];
}

/** Moves nodes about while the selection stays on the same text. */
export function keepSelection<Result>(edit: () => Result): Result {
  const selection = getSelection();
  if (!selection?.anchorNode || !selection.focusNode) return edit();
  const anchor = hold(selection.anchorNode, selection.anchorOffset);
  const focus = hold(selection.focusNode, selection.focusOffset);
  const result = edit();
  const [start, end] = [anchor(), focus()];
  if (start[0].isConnected && end[0].isConnected) selection.setBaseAndExtent(...start, ...end);
  return result;
}
