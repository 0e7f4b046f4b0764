import { type DragEvent, useEffect, useRef } from "react";
import { carries, leaves } from "./carrying";

const HOLD_MS = 600;

/** Opens something closed when a dragged task is held over it, so that what is inside can be reached. */
export function useOpenByHolding(isClosed: boolean, open: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stop = () => {
    clearTimeout(timer.current);
    timer.current = undefined;
  };
  useEffect(() => () => clearTimeout(timer.current), []);

  return {
    onDragEnter(event: DragEvent) {
      if (isClosed && timer.current === undefined && carries(event, "todo"))
        timer.current = setTimeout(() => {
          stop();
          open();
        }, HOLD_MS);
    },
    onDragLeave(event: DragEvent) {
      if (leaves(event)) stop();
    },
  };
}
