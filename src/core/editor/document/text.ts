import { CHIP, isElement, isHandle, isList } from "../../markdown/note-elements";
import { elementAround } from "./selection";

/** The text nodes of a block's own content: no drag handles, no lists that hang under it. */
export function textNodesOf(block: Node): Text[] {
  if (block instanceof Text) return [block];
  return [...block.childNodes].filter((node) => !isHandle(node) && !isList(node)).flatMap(textNodesOf);
}

export const textOf = (block: Node) =>
  textNodesOf(block)
    .map((node) => node.data)
    .join("");

/** The part of a block between one of its edges and the caret. */
function besideCaret(block: HTMLElement, side: "before" | "after"): Range | undefined {
  const selection = getSelection();
  if (!selection?.anchorNode || !block.contains(selection.anchorNode)) return undefined;
  const range = document.createRange();
  range.selectNodeContents(block);
  if (side === "before") range.setEnd(selection.anchorNode, selection.anchorOffset);
  else range.setStart(selection.anchorNode, selection.anchorOffset);
  return range;
}

function textWithin(block: HTMLElement, range: Range): string {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  return textNodesOf(block)
    .filter((node) => range.intersectsNode(node))
    .map((node) =>
      node.data.slice(
        node === startContainer ? startOffset : 0,
        node === endContainer ? endOffset : undefined,
      ),
    )
    .join("");
}

/** Whether the caret stands at the very beginning or end of a block's own content. */
export function caretIsAt(block: HTMLElement, edge: "start" | "end"): boolean {
  const range = besideCaret(block, edge === "start" ? "before" : "after");
  if (!range || !getSelection()?.isCollapsed || textWithin(block, range)) return false;
  const within = [...block.querySelectorAll(`img, br, ${CHIP}`)].filter(
    (element) => range.intersectsNode(element) && !element.closest("li li") === !block.closest("li li"),
  );
  // A last break only makes room for the caret.
  return within.length === 0 || (edge === "end" && within.length === 1 && within[0]?.localName === "br");
}

/**
 * The link or piece of code at whose end the caret stands. What is written there belongs to neither, though browsers may
 * add it.
 */
export function endedFormat(root: HTMLElement): HTMLElement | undefined {
  const { anchorNode: anchor, anchorOffset, isCollapsed } = getSelection() ?? {};
  if (!isCollapsed || !anchor || !root.contains(anchor)) return undefined;
  const isText = anchor instanceof Text;
  const before = isText
    ? !anchorOffset && anchor.previousSibling
    : anchor.childNodes[(anchorOffset ?? 0) - 1];
  if (before && isElement(before) && before.matches("a, code")) return before;
  const format = elementAround(anchor)?.closest<HTMLElement>("a, code");
  return format && !format.closest("pre") && caretIsAt(format, "end") ? format : undefined;
}
