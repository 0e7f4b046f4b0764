import { useEffect, useRef } from "react";

/** A menu at a point of the window has no place any more once the page scrolls under it or the window changes. */
export function useCloseOnMove(isOpen: boolean, onClose: () => void) {
  const latest = useRef(onClose);
  latest.current = onClose;
  useEffect(() => {
    if (!isOpen) return;
    const close = () => latest.current();
    const onScroll = ({ target }: Event) => {
      if (!(target instanceof Element && target.closest("[data-popover], [data-makes-way]"))) close();
    };
    window.addEventListener("resize", close);
    window.addEventListener("scroll", onScroll, true);
    return () => {
      window.removeEventListener("resize", close);
      window.removeEventListener("scroll", onScroll, true);
    };
  }, [isOpen]);
}
