import { toLocalDateText } from "common/days";
import { useEffect, useEffectEvent, useRef, useSyncExternalStore } from "react";

const CHECK_MS = 30_000;

function watchClock(check: () => void) {
  const timer = setInterval(check, CHECK_MS);
  window.addEventListener("focus", check);
  return () => {
    clearInterval(timer);
    window.removeEventListener("focus", check);
  };
}

/** A text that depends on what time it is, such as "昨天". It changes by itself while the page stays open. */
export const useTextOfNow = (read: () => string) => useSyncExternalStore(watchClock, read);

/** The day on the user's clock, "yyyy-MM-dd". It changes when midnight passes with the page open. */
export const useToday = () => useTextOfNow(() => toLocalDateText(new Date()));

/**
 * For what stands on today and should go on to the next day: `turn` is told when midnight has passed with the page open,
 * and which day it was before.
 */
export function useNewDay(turn: (before: string) => void) {
  const today = useToday();
  const known = useRef(today);
  const tell = useEffectEvent(turn);
  useEffect(() => {
    const before = known.current;
    known.current = today;
    if (before !== today) tell(before);
  }, [today]);
  return today;
}
