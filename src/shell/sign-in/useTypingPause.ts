import { useEffect, useState } from "react";
import { isComposing } from "@/core/ui";

const PAUSE_MS = 600;

/**
 * While asked for, turns true once nobody is typing: a dialog that comes unbidden would take the rest of the sentence,
 * and what an input method still holds would end as bare letters.
 */
export function useTypingPause(isWanted: boolean) {
  const [isPaused, setPaused] = useState(false);
  useEffect(() => {
    if (!isWanted) return;
    const start = () => setTimeout(setPaused, PAUSE_MS, true);
    let timer = start();
    function wait(event: Event) {
      clearTimeout(timer);
      // The end of the composition begins the pause.
      if (!(event instanceof KeyboardEvent && isComposing(event))) timer = start();
    }
    for (const type of ["keydown", "compositionend"]) window.addEventListener(type, wait, true);
    return () => {
      for (const type of ["keydown", "compositionend"]) window.removeEventListener(type, wait, true);
      clearTimeout(timer);
      setPaused(false);
    };
  }, [isWanted]);
  return isPaused;
}
