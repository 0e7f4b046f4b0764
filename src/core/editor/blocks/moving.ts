import { HANDLE, isElement } from "../../markdown/note-elements";
import { levelOf } from "../headings/folding";
import type { EditorSession } from "../session";

const DRAG_TYPE = "application/x-kelvadore-cloud-block";

/** The blocks that are being dragged, the one with the handle and those that belong to it. */
export interface BlockDrag {
  anchor: HTMLElement;
  nodes: Element[];
}

/** A heading moves with its section, every other block alone. A handle before a block comes along. */
function movedWith(block: HTMLElement, root: HTMLElement): Element[] {
  const nodes: Element[] = [block];
  const level = block.parentElement === root ? levelOf(block) : 0;
  if (level) {
    for (let next = block.nextElementSibling; next; next = next.nextElementSibling) {
      if (levelOf(next) && levelOf(next) <= level) break;
      nodes.push(next);
    }
    // The handle of the block behind the section stays with that block.
    if (nodes.at(-1)?.matches(HANDLE)) nodes.pop();
  }
  const before = block.previousElementSibling;
  return before?.matches(`${HANDLE}[data-note-drag-for]`) ? [before, ...nodes] : nodes;
}

export function startBlockDrag(event: DragEvent, { root }: EditorSession): BlockDrag | undefined {
  const handle = isElement(event.target as Node) ? (event.target as HTMLElement).closest(HANDLE) : null;
  const isOutside = handle?.hasAttribute("data-note-drag-for");
  const anchor = isOutside ? handle?.nextElementSibling : handle?.closest("[data-note-block]");
  if (!isElement(anchor) || !root.contains(anchor) || !event.dataTransfer) return undefined;
  event.dataTransfer.effectAllowed = "move";
  event.dataTransfer.setData(DRAG_TYPE, "move");
  event.dataTransfer.setDragImage(anchor, 0, 0);
  return { anchor, nodes: movedWith(anchor, root) };
}

/** Moves the dragged blocks before or behind the one under the pointer. */
export function dropBlocks(event: DragEvent, session: EditorSession, { anchor, nodes }: BlockDrag): boolean {
  const target = (event.target as Element).closest<HTMLElement>("[data-note-block]");
  if (
    !target ||
    target === anchor ||
    target.parentElement !== anchor.parentElement ||
    nodes.includes(target)
  ) {
    return false;
  }
  const box = target.getBoundingClientRect();
  const isAbove = event.clientY < box.top + box.height / 2;
  session.changeAndSave(() => {
    if (!isAbove) return target.after(...nodes);
    const own = target.previousElementSibling;
    (own?.matches(`${HANDLE}[data-note-drag-for]`) ? own : target).before(...nodes);
  });
  return true;
}
