import type { DragEvent } from "react";

export const NOTE_DRAG_TYPE = "application/x-kelvadore-cloud-note";
export const GROUP_DRAG_TYPE = "application/x-kelvadore-cloud-notebook-group";
export const NOTEBOOK_DRAG_TYPE = "application/x-kelvadore-cloud-notebook";

const carries = (event: DragEvent, type: string) => event.dataTransfer.types.includes(type);

export const dragSource = (type: string, id: number) => ({
  draggable: true,
  onDragStart({ dataTransfer }: DragEvent) {
    dataTransfer.effectAllowed = "move";
    dataTransfer.setData(type, String(id));
  },
});

export function isInLowerHalf({ currentTarget, clientY }: DragEvent) {
  const { top, height } = currentTarget.getBoundingClientRect();
  return clientY > top + height / 2;
}

/** Shows where a drop would land, on an element with `dropTarget`. */
export const DROP_LOOK =
  "data-[drop=into]:bg-accent-soft data-[drop=before]:shadow-[0_-2px_0_var(--accent)] data-[drop=after]:shadow-[0_2px_0_var(--accent)]";

type Place = "into" | "before" | "after";
type Drop = { place?: (event: DragEvent) => Place; take(id: number, event: DragEvent): void };

/** The handlers of an element that takes drops, by drag type. The innermost element that takes a type gets it. */
export function dropTarget(drops: Record<string, Drop>) {
  const accept = (event: DragEvent) => {
    const found = Object.entries(drops).find(([type]) => carries(event, type));
    if (found) {
      event.preventDefault();
      event.stopPropagation();
    }
    return found;
  };
  const clear = (event: DragEvent) => event.currentTarget.removeAttribute("data-drop");
  return {
    onDragOver(event: DragEvent) {
      const drop = accept(event)?.[1];
      if (drop) event.currentTarget.setAttribute("data-drop", drop.place?.(event) ?? "into");
    },
    onDragLeave: clear,
    onDrop(event: DragEvent) {
      clear(event);
      const found = accept(event);
      found?.[1].take(Number(event.dataTransfer.getData(found[0])), event);
    },
  };
}
