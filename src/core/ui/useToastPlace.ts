import type { RefObject } from "react";
import { type Place, useClearPlace } from "./useClearPlace";

/** From the edge to the messages. At the bottom they stand above the bars there. */
export const TOAST_EDGES = { top: 16, bottom: 64 };

function boxAt(stack: HTMLElement, place: Place) {
  const toasts = [...stack.children].filter((child) => child instanceof HTMLElement);
  const area = stack.getBoundingClientRect();
  const middle = area.left + area.width / 2;
  const halfWidth = Math.max(...toasts.map(({ offsetWidth }) => offsetWidth)) / 2;
  const [first, last] = [toasts[0], toasts.at(-1)];
  const height = first && last ? last.offsetTop + last.offsetHeight - first.offsetTop : 0;
  const top = place === "top" ? area.top + TOAST_EDGES.top : area.bottom - TOAST_EDGES.bottom - height;
  return { top, bottom: top + height, left: middle - halfWidth, right: middle + halfWidth };
}

/** Messages stand at the top. `stack` fills what the keyboard leaves of the window. */
export const useToastPlace = (stack: RefObject<HTMLElement | null>, shown: readonly unknown[]) =>
  useClearPlace(stack, { home: "top", boxAt, shown });
