import { CHIP, isElement, TASK } from "../../markdown/note-elements";

export const TEXT_BLOCKS = "p, div, h1, h2, h3, h4, blockquote, pre, li";

const LINE_HEIGHT = 24;

export const elementAround = (node: Node | null | undefined) =>
  node instanceof Element ? node : (node?.parentElement ?? null);

/** The nearest block around the start of the selection. */
export function currentBlock(root: HTMLElement): HTMLElement | undefined {
  const block = elementAround(getSelection()?.anchorNode)?.closest<HTMLElement>(TEXT_BLOCKS);
  return block && block !== root && root.contains(block) ? block : undefined;
}

/** The selected range when both its ends stand in the document. */
export function selectedRange(root: HTMLElement): Range | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  return root.contains(range.startContainer) && root.contains(range.endContainer) ? range : undefined;
}

/** The blocks or cells in which a range begins and ends. */
export const blocksAtEnds = (range: Range) =>
  [range.startContainer, range.endContainer].map((node) =>
    elementAround(node)?.closest<HTMLElement>(`${TEXT_BLOCKS}, td, th`),
  );

export function selectsSeveralBlocks(root: HTMLElement): boolean {
  const range = selectedRange(root);
  if (!range || range.collapsed) return false;
  const [start, end] = blocksAtEnds(range);
  return start !== end || start === root;
}

/** Some browsers select a link from the end of the text before it to the beginning of the text behind. */
export function tightenSelection(root: HTMLElement) {
  const range = selectedRange(root);
  if (!range || range.collapsed || selectsSeveralBlocks(root)) return;
  const texts = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  const { startContainer: start, startOffset, endContainer: end, endOffset } = range;
  texts.currentNode = start;
  const first = start instanceof Text && startOffset === start.length && texts.nextNode();
  texts.currentNode = end;
  const last = end instanceof Text && endOffset === 0 && texts.previousNode();
  if (first) range.setStart(first, 0);
  if (last) range.setEnd(last, last.textContent?.length ?? 0);
  if (first || last) select(range);
}

/** A triple click takes the beginning of the next line along, which typing would then join to the clicked one. */
export function leaveNextLine(root: HTMLElement) {
  const range = selectedRange(root);
  if (!range) return;
  const { endContainer: end, endOffset } = range;
  if (end instanceof Text && endOffset) {
    if (end.data[endOffset - 1] === "\n") range.setEnd(end, endOffset - 1);
    return select(range);
  }
  const next = end.childNodes[endOffset] ?? end;
  const nodes = document.createTreeWalker(root);
  nodes.currentNode = next;
  let last = nodes.previousNode();
  while (last?.contains(next)) last = nodes.previousNode();
  if (!last || !range.intersectsNode(last)) return;
  if (last.nodeName === "BR") range.setEndBefore(last);
  else range.setEndAfter(elementAround(last)?.closest(CHIP) ?? last);
  select(range);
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

/** Puts the caret at an edge of what an element holds; at the end of a list or a table into its last item or cell. */
export function caretTo(element: Node, edge: "start" | "end") {
  const range = document.createRange();
  range.selectNodeContents(element);
  range.collapse(edge === "start");
  select(range);
  if (edge === "end") settleCaret();
}

export function caretAfter(node: Node) {
  const range = document.createRange();
  range.setStartAfter(node);
  select(range);
}

/**
 * Takes a caret or the beginning of a selection from the box of a task into its text. Arrow keys lead to the box.
 * Answers whether it had to.
 */
export function avoidTaskBox(): boolean {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const start = range?.startContainer;
  // Some browsers put the caret into the box itself.
  const line = elementAround(start)?.closest(`${TASK} > input`)?.parentElement ?? start;
  if (!range || !isElement(line) || !line.matches(TASK) || !line.lastChild) return false;
  if (line === start && range.startOffset > 1) return false;
  const isCaret = range.collapsed;
  range.setStart(line.lastChild, 0);
  if (isCaret) range.collapse(true);
  select(range);
  return true;
}

/**
 * Takes a caret that stands behind a node into that node. From between nodes the browser loses track of a
 * composition, whose letters then stay in the text.
 */
export function settleCaret() {
  const selection = getSelection();
  if (!selection?.isCollapsed) return;
  let node = selection.anchorNode?.childNodes[selection.anchorOffset - 1];
  while (isElement(node) && node.isContentEditable && node.lastChild) node = node.lastChild;
  if (node instanceof Text) selection.collapse(node, node.length);
  else if (node?.nodeName === "BR" && !node.nextSibling) selection.collapse(node.parentNode, indexOf(node));
  else if (isElement(node) && node.matches("li, td, th")) selection.collapse(node, 0);
}

/** Where the caret stands on the screen. Between two nodes it has no box, but the one behind it has. */
export function caretBox(root: HTMLElement): DOMRect | undefined {
  const range = selectedRange(root);
  if (!range?.collapsed) return undefined;
  const behind = range.startContainer.childNodes[range.startOffset];
  const beside = document.createRange();
  if (behind) beside.selectNode(behind);
  return (
    (behind ? beside : range).getClientRects()[0] ??
    elementAround(range.startContainer)?.getBoundingClientRect()
  );
}

/** Scrolls to the caret, as the browser does only after its own edits. */
export function showCaret(root: HTMLElement) {
  const box = caretBox(root);
  if (!box) return;
  const marker = document.createElement("div");
  const top = box.bottom - LINE_HEIGHT - root.getBoundingClientRect().top;
  marker.style.cssText = `position: absolute; top: ${top}px; width: 1px; height: ${LINE_HEIGHT}px`;
  root.after(marker);
  marker.scrollIntoView({ block: "nearest" });
  marker.remove();
}

const indexOf = (node: Node) => [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode);

/**
 * Remembers a point by the node beside it, so that it is found again after that node has moved. When another one has
 * taken its place, the point stays where it was in its container.
 */
function hold(container: Node, offset: number): () => [Node, number] {
  if (!isElement(container)) return () => [container, Math.min(offset, container.textContent?.length ?? 0)];
  const next = container.childNodes[offset];
  const beside = next ?? container.lastChild;
  return () => {
    if (beside?.parentNode) return [beside.parentNode, indexOf(beside) + (next ? 0 : 1)];
    return [container, next ? Math.min(offset, container.childNodes.length) : container.childNodes.length];
  };
}

/** Moves nodes about while the selection stays on the same text. */
export function keepSelection<Result>(edit: () => Result): Result {
  const selection = getSelection();
  if (!selection?.anchorNode || !selection.focusNode) return edit();
  const anchor = hold(selection.anchorNode, selection.anchorOffset);
  const focus = hold(selection.focusNode, selection.focusOffset);
  const result = edit();
  const [start, end] = [anchor(), focus()];
  const isKept =
    selection.anchorNode === start[0] &&
    selection.anchorOffset === start[1] &&
    selection.focusNode === end[0] &&
    selection.focusOffset === end[1];
  // Selecting the same again would make the browser forget the format that was just chosen for the next text.
  if (!isKept && start[0].isConnected && end[0].isConnected) selection.setBaseAndExtent(...start, ...end);
  return result;
}
