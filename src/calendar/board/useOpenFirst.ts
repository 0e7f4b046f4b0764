import { type FocusEvent, type PointerEvent, useState } from "react";
import { calendarItemKey } from "@/core/calendar";
import type { CalendarItem } from "../rules/items";

/**
 * For days with more items than room: what is open comes first, and appointments before tasks, most of which have no
 * time. What is ticked keeps its place until the pointer or the focus has left, so that a slip can be taken back.
 */
export function useOpenFirst(items: CalendarItem[]) {
  const [before, setBefore] = useState<Map<string, boolean | undefined>>();
  const isDone = (item: CalendarItem) => (before?.get(calendarItemKey(item)) ?? item.completed) === true;
  const rankOf = (item: CalendarItem) => (isDone(item) ? 2 : 0) + (item.type === "todo" ? 1 : 0);
  return {
    items: items.toSorted((a, b) => rankOf(a) - rankOf(b)),
    /** For the element around them. */
    place: {
      onClickCapture: () =>
        setBefore(
          new Map([
            ...items.map((item) => [calendarItemKey(item), item.completed] as const),
            ...(before ?? []),
          ]),
        ),
      // A finger leaves with each tap.
      onPointerLeave: ({ pointerType }: PointerEvent) => pointerType === "mouse" && setBefore(undefined),
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) =>
        currentTarget.contains(relatedTarget) || setBefore(undefined),
    },
  };
}
