import { useEffectEvent, useLayoutEffect } from "react";

/**
 * For a field that hands over its text when it is left: one that is taken off the page, as by the way back, is not told
 * that it has lost the focus.
 */
export function useWhenGone(handOver: () => void) {
  const takeRest = useEffectEvent(handOver);
  // Before the page's store hears that it ends.
  useLayoutEffect(() => () => takeRest(), []);
}
