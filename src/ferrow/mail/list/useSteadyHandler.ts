import { useCallback, useLayoutEffect, useRef } from "react";

/** One function for all drawings, which calls the latest handler: rows that get it need not be drawn again. */
export function useSteadyHandler<Given extends unknown[], Result>(handler: (...given: Given) => Result) {
  const latest = useRef(handler);
  useLayoutEffect(() => {
    latest.current = handler;
  });
  return useCallback((...given: Given) => latest.current(...given), []);
}
