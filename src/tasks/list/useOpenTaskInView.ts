import { type RefObject, useEffect } from "react";

/**
 * A task that opens takes the place beside a board or a timeline: that scrolls to where its card or row stands by then,
 * and back when the task is closed.
 */
export function useOpenTaskInView(scroller: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let before = 0;
    let madeWay: number | undefined;
    const resizing = new ResizeObserver(() => {
      const open = element.querySelector("[aria-current], [data-selected]");
      if (open) {
        if (madeWay === undefined) before = element.scrollLeft;
        // The event of this scrolling comes with the next frame, and closes no menu that has opened with the task.
        element.dataset.makesWay = "";
        requestAnimationFrame(() => delete element.dataset.makesWay);
        open.scrollIntoView({ block: "nearest", inline: "nearest" });
        madeWay = element.scrollLeft;
      } else if (madeWay !== undefined) {
        const hasStayed = element.scrollLeft === Math.min(madeWay, element.scrollWidth - element.clientWidth);
        if (hasStayed) element.scrollLeft = before;
        madeWay = undefined;
      }
    });
    resizing.observe(element);
    return () => resizing.disconnect();
  }, [scroller]);
}
