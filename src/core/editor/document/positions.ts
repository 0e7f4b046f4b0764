import { isElement, isHandle } from "../../markdown/note-elements";

/**
 * Where a selection stands, in numbers: one for each character and each element on the way. Numbers outlive the
 * nodes, so a caret finds its place again in content that was made anew.
 */
export interface Positions {
  anchor: number;
  focus: number;
}

const INLINE = /^(?:b|strong|i|em|s|strike|span|a)$/;

function sizeOf(node: Node): number {
  if (node instanceof Text) return node.length;
  return isElement(node) && !INLINE.test(node.localName) ? 1 : 0;
}

const nodesOf = (root: HTMLElement) =>
  document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    isHandle(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  );

/** The first node behind an element and all that it holds. */
function nodeBehind(root: HTMLElement, element: Node): Node | null {
  let node: Node | null = element;
  while (node && node !== root && !node.nextSibling) node = node.parentNode;
  return node === root ? null : (node?.nextSibling ?? null);
}

function positionOf(root: HTMLElement, container: Node, offset: number): number {
  let stop: Node | null = isElement(container)
    ? (container.childNodes[offset] ?? nodeBehind(root, container))
    : container;
  while (stop && isHandle(stop)) stop = nodeBehind(root, stop);

  let position = 0;
  const nodes = nodesOf(root);
  while (nodes.nextNode() && nodes.currentNode !== stop) position += sizeOf(nodes.currentNode);
  return stop === container ? position + offset : position;
}

function pointAt(root: HTMLElement, position: number): [Node, number] {
  let point: [Node, number] = [root, 0];
  let passed = 0;
  const nodes = nodesOf(root);
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    const size = sizeOf(node);
    if (node instanceof Text && position <= passed + size) return [node, position - passed];
    if (passed + size > position) return point;
    passed += size;
    if (size && isElement(node)) {
      const isVoid = /^(?:br|img|hr|input)$/.test(node.localName);
      const siblings = [...(node.parentNode?.childNodes ?? [])];
      point = isVoid ? [node.parentNode ?? root, siblings.indexOf(node) + 1] : [node, 0];
    }
  }
  return point;
}

export const countPositions = (root: HTMLElement) => positionOf(root, root, root.childNodes.length);

export function readPositions(root: HTMLElement): Positions | undefined {
  const selection = getSelection();
  const { anchorNode, focusNode } = selection ?? {};
  if (!selection || !anchorNode || !focusNode) return undefined;
  if (!root.contains(anchorNode) || !root.contains(focusNode)) return undefined;
  return {
    anchor: positionOf(root, anchorNode, selection.anchorOffset),
    focus: positionOf(root, focusNode, selection.focusOffset),
  };
}

export function restorePositions(root: HTMLElement, { anchor, focus }: Positions) {
  getSelection()?.setBaseAndExtent(...pointAt(root, anchor), ...pointAt(root, focus));
}
