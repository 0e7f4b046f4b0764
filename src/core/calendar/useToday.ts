import { toLocalDateText } from "common/days";
import { useSyncExternalStore } from "react";

const CHECK_MS = 30_000;

function watchDay(check: () => void) {
  const timer = setInterval(check, CHECK_MS);
  window.addEventListener("focus", check);
  return () => {
    clearInterval(timer);
    window.removeEventListener("focus", check);
  };
}

/** The day on the user's clock, "yyyy-MM-dd". It changes when midnight passes with the page open. */
export const useToday = () => useSyncExternalStore(watchDay, () => toLocalDateText(new Date()));
