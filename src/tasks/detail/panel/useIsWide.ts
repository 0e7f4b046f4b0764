import { useSyncExternalStore } from "react";

/** From this width the panel stands beside the list; below it covers the window. */
const wide = window.matchMedia("(min-width: 1024px)");

function subscribe(onChange: () => void) {
  wide.addEventListener("change", onChange);
  return () => wide.removeEventListener("change", onChange);
}

export const useIsWide = () => useSyncExternalStore(subscribe, () => wide.matches);
