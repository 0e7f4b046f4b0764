import { useLayoutEffect, useRef } from "react";
import { useTasks } from "../state/TasksProvider";

/** Stands in what scrolls the tasks. Safari before 27 goes to its top when they are put in another order. */
export function HeldScroll() {
  const active = useTasks((state) => state.active);
  const mark = useRef<HTMLSpanElement>(null);
  const scroller = mark.current?.closest("[data-scroller]");
  const top = scroller?.scrollTop;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it was read before the tasks have changed
  useLayoutEffect(() => {
    if (!scroller || top === undefined || CSS.supports("overflow-anchor: auto")) return;
    if (scroller.scrollTop !== top) scroller.scrollTop = top;
  }, [active]);
  return <span ref={mark} hidden />;
}
