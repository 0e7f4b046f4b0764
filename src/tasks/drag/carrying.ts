import type { DragEvent } from "react";

const PREFIX = "application/x-kelvadore-";

/** What can be dragged on the task page, each with its own type of drag data. */
export type Carried = "todo" | "subtask" | "list" | "folder" | "sidebar-item" | "smart-view" | "template";

/** The browser hides the values of a drag until it is dropped; what this page drags is known here. */
let underWay: Partial<Record<Carried, string>> = {};

/** Begins a drag. It may carry several types: each target takes the one that it knows. */
export function carry(event: DragEvent, values: Partial<Record<Carried, string>>) {
  // A row inside another one that can be dragged too is dragged alone.
  event.stopPropagation();
  event.dataTransfer.effectAllowed = "move";
  for (const [type, value] of Object.entries(values)) event.dataTransfer.setData(PREFIX + type, value);
  underWay = values;
}

export const carries = (event: DragEvent, type: Carried) => event.dataTransfer.types.includes(PREFIX + type);

/** Whether this very thing is being dragged. */
export const isCarried = (type: Carried, value: string) => underWay[type] === value;

/** What was dropped. */
export const dropped = (event: DragEvent, type: Carried) => event.dataTransfer.getData(PREFIX + type);

/** Whether the pointer leaves an element for good, and not for something inside it. */
export const leaves = ({ currentTarget, relatedTarget }: DragEvent) =>
  !(relatedTarget instanceof Node && currentTarget.contains(relatedTarget));

/** Which half of an element the pointer is on. */
export function halfUnderPointer(event: DragEvent, element: Element): "before" | "after" {
  const { top, height } = element.getBoundingClientRect();
  return event.clientY > top + height / 2 ? "after" : "before";
}
