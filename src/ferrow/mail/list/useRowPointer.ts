import { useEffect, useState } from "react";
import { usePrefetchThread } from "../../core/data/thread";

const PREFETCH_AFTER_MS = 120;

const announce = (id: string | null) =>
  window.dispatchEvent(new CustomEvent("emailHover", { detail: { id } }));

/** Tells the list's keys which thread is under the pointer, and fetches it before it is clicked. */
export function useRowPointer(threadId: string) {
  const [isHovered, setHovered] = useState(false);
  const prefetch = usePrefetchThread();
  // As an effect, so that a row that goes from under the pointer is no longer the keys' target.
  useEffect(() => {
    if (!isHovered) return;
    announce(threadId);
    const timer = setTimeout(prefetch, PREFETCH_AFTER_MS, threadId);
    return () => {
      clearTimeout(timer);
      announce(null);
    };
  }, [isHovered, threadId, prefetch]);

  const handlers = {
    onPointerEnter: ({ pointerType }: { pointerType: string }) => setHovered(pointerType === "mouse"),
    onPointerLeave: () => setHovered(false),
    onMouseDown: () => void prefetch(threadId),
  };
  return [isHovered, handlers] as const;
}
