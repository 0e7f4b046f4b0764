import { useEffect, useState } from "react";

/** How long the mouse rests on a text before that may move: a second click, or one beside it, is aimed by then. */
const REST_MS = 400;

/**
 * Whether the text of a note has to hold still for the mouse. If it moved under a pressed one, all would be selected from
 * where it was to what has come under the pointer, and the next letter would take its place.
 */
export function useIsPressing() {
  const [isPressing, setPressing] = useState(false);
  useEffect(() => {
    const listening = new AbortController();
    let rest: number | undefined;
    function follow({ buttons, pointerType, target }: PointerEvent) {
      // A finger is up again before its tap moves the caret.
      if (pointerType === "touch") return;
      clearTimeout(rest);
      const isOnText = (target as Element).closest?.("[contenteditable=true]");
      if (buttons) setPressing(true);
      else rest = window.setTimeout(setPressing, isOnText ? REST_MS : 0, false);
    }
    for (const type of ["pointerdown", "pointermove", "pointerup"] as const)
      window.addEventListener(type, follow, { capture: true, signal: listening.signal });
    return () => {
      clearTimeout(rest);
      listening.abort();
    };
  }, []);
  return isPressing;
}
