import { toLocalDateText } from "common/days";
import { useSyncExternalStore } from "react";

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
