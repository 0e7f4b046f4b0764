import { type RefObject, useLayoutEffect, useState } from "react";
import { TEXT_FIELD } from "./viewport";

/** From the edge to the messages. At the bottom they stand above the bars there. */
export const TOAST_EDGES = { top: 16, bottom: 64 };

type Place = keyof typeof TOAST_EDGES;

/** Where the user types: the field, or in one that fills the window the line with the cursor. */
function typedPlace() {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement && field.matches(TEXT_FIELD))) return null;
  const box = field.getBoundingClientRect();
  const selection = getSelection();
  if (!field.isContentEditable || box.height < innerHeight / 2 || !selection?.rangeCount) return box;
  const range = selection.getRangeAt(0);
  const line = range.getBoundingClientRect();
  const block = range.startContainer;
  // An empty line has no text to measure.
  return line.height === 0 && block instanceof Element ? block.getBoundingClientRect() : line;
}

function covers(stack: HTMLElement, place: Place, typed: DOMRect) {
  const toasts = [...stack.children].filter((child) => child instanceof HTMLElement);
  const area = stack.getBoundingClientRect();
  const middle = area.left + area.width / 2;
  const halfWidth = Math.max(...toasts.map(({ offsetWidth }) => offsetWidth)) / 2;
  const [first, last] = [toasts[0], toasts.at(-1)];
  const height = first && last ? last.offsetTop + last.offsetHeight - first.offsetTop : 0;
  const top = place === "top" ? area.top + TOAST_EDGES.top : area.bottom - TOAST_EDGES.bottom - height;
  return (
    typed.top < top + height &&
    typed.bottom > top &&
    typed.left < middle + halfWidth &&
    typed.right > middle - halfWidth
  );
}

/**
 * Messages stand at the top, unless they would cover there what is being typed. They stay where they are as long as
 * that is in sight. `stack` fills what the keyboard leaves of the window.
 */
export function useToastPlace(stack: RefObject<HTMLElement | null>, shown: readonly unknown[]) {
  const [place, setPlace] = useState<Place>("top");

  useLayoutEffect(() => {
    const element = stack.current;
    if (!element || shown.length === 0) return setPlace("top");

    const keepClear = () => {
      const typed = typedPlace();
      if (!typed) return;
      setPlace((current) => {
        const other = current === "top" ? "bottom" : "top";
        return covers(element, current, typed) && !covers(element, other, typed) ? other : current;
      });
    };
    keepClear();
    const listening = new AbortController();
    const { signal } = listening;
    for (const type of ["focusin", "selectionchange", "scroll"])
      document.addEventListener(type, keepClear, { signal, capture: true, passive: true });
    // The keyboard opens, or the window gets another size.
    const resizing = new ResizeObserver(keepClear);
    resizing.observe(element);
    return () => {
      listening.abort();
      resizing.disconnect();
    };
  }, [stack, shown]);

  return place;
}
