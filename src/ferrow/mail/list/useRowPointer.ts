import { useEffect, useState } from "react";
import { usePrefetchThread } from "../../core/data/thread";

const PREFETCH_AFTER_MS = 120;

const announce = (id: string | null) =>
  window.dispatchEvent(new CustomEvent("emailHover", { detail: { id } }));

/** Tells the list's keys which thread is under the pointer, and fetches it before it is clicked. */
export function useRowPointer(threadId: string) {
  const [isHovered, setHovered] = useState(false);
  const prefetch = usePrefetchThread();
  useEffect(() => {
    if (!isHovered) return;
    const timer = setTimeout(prefetch, PREFETCH_AFTER_MS, threadId);
    return () => clearTimeout(timer);
  }, [isHovered, threadId, prefetch]);

  function point(isHovered: boolean) {
    // At once: the next key may come before anything is drawn.
    announce(isHovered ? threadId : null);
    setHovered(isHovered);
  }

  const handlers = {
    // React tells of no entering when a row comes under a resting pointer in place of one that was removed.
    onPointerOver: ({ pointerType }: { pointerType: string }) => point(pointerType === "mouse"),
    onPointerLeave: () => point(false),
    onMouseDown: () => void prefetch(threadId),
  };
  return [isHovered, handlers] as const;
}
