import { useCallback, useLayoutEffect, useRef, useState } from "react";

const NEAR_BOTTOM = 64;

/** `turnKey` changes with the open conversation and with its last run; it is empty while none is open. */
export function useConversationAutoScroll(turnKey: string) {
  const viewportRef = useRef<HTMLDivElement>(null);
  const contentRef = useRef<HTMLDivElement>(null);
  const sticks = useRef(true);
  const lastTop = useRef(0);
  const [showLatest, setShowLatest] = useState(false);
  const scrollToLatest = useCallback(() => {
    viewportRef.current?.scrollTo({ top: viewportRef.current.scrollHeight });
    lastTop.current = viewportRef.current?.scrollTop ?? 0;
    sticks.current = true;
    setShowLatest(false);
  }, []);
  useLayoutEffect(() => {
    if (!turnKey) return void viewportRef.current?.scrollTo({ top: 0 });
    scrollToLatest();
    const observer = new ResizeObserver(() => sticks.current && scrollToLatest());
    for (const element of [viewportRef.current, contentRef.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [turnKey, scrollToLatest]);
  function onScroll() {
    const view = viewportRef.current;
    if (!view) return;
    const wentUp = view.scrollTop < lastTop.current;
    lastTop.current = view.scrollTop;
    // The event of our own scrolling comes a frame late, when the answer may have grown again: that is no leaving.
    if (sticks.current && !wentUp) return;
    sticks.current = view.scrollHeight - view.scrollTop - view.clientHeight < NEAR_BOTTOM;
    setShowLatest(!sticks.current);
  }
  return { viewportRef, contentRef, onScroll, showLatest: showLatest && turnKey !== "", scrollToLatest };
}
