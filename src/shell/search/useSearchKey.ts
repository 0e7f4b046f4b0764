import { useEffect, useRef } from "react";

/** Ctrl or Cmd with K, unless the page has a use of its own for it. */
export function useSearchKey(open: () => void) {
  const latest = useRef(open);
  latest.current = open;
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { defaultPrevented, ctrlKey, metaKey, key } = event;
      if (defaultPrevented || !(ctrlKey || metaKey) || key.toLowerCase() !== "k") return;
      event.preventDefault();
      latest.current();
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, []);
}
