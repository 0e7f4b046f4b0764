/*
 * Keeps a view that the desktop shell draws in step with an element of the page. One effect opens
 * the view, follows the element's size and position, and closes the view at the end; another hides
 * it while a dialog or menu is open. The shell's state comes back through a subscription and is
 * returned to the caller.
 */
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from "react";
import type { EmbeddedReader, ReaderBounds, ReaderViewState } from "@/core/host";
import { messageOf } from "@/core/messageOf";

/**
 * An area without size hides the view and leaves it open, so it need not be opened again after a
 * dialog.
 */
const HIDDEN = { x: 0, y: 0, width: 0, height: 0 };
const ignore = () => {};

/** The part of the reading area that can be seen: the shell draws over everything, so it must not reach further. */
function visibleBounds(area: Element): ReaderBounds {
  const own = area.getBoundingClientRect();
  const frame = area.closest("main")?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const [x, y] = [Math.max(own.left, frame.left), Math.max(own.top, frame.top)];
  // An area from 200 to 1000 in a frame that ends at 900 gives 700. Once it is scrolled out of the
  // frame the difference is negative, and 0 is sent instead.
  const width = Math.max(0, Math.min(own.right, frame.right) - x);
  return { x, y, width, height: Math.max(0, Math.min(own.bottom, frame.bottom) - y) };
}

/** Each of them stands in the body itself. */
function followOverlays(onChange: () => void) {
  const observer = new MutationObserver(onChange);
  observer.observe(document.body, { childList: true });
  return () => observer.disconnect();
}

/** A dialog or a menu, which must be seen. */
const hasOverlay = () => document.querySelector("[data-modal], [data-popover]") !== null;

interface Opening {
  bridge: EmbeddedReader | undefined;
  url: string | undefined;
  userId: number | undefined;
}

/** Keeps the desktop shell's reader view over the element that gets `area`. */
export function useEmbeddedReader({ bridge, url, userId }: Opening) {
  const suspended = useSyncExternalStore(followOverlays, hasOverlay);
  const area = useRef<HTMLDivElement>(null);
  const [viewState, setViewState] = useState<ReaderViewState>({ status: "loading" });
  // As an effect event it reads the latest suspended value without being a dependency. Otherwise
  // each dialog would close and reopen the view.
  const boundsOf = useEffectEvent((element: Element) => (suspended ? HIDDEN : visibleBounds(element)));

  useEffect(() => {
    const element = area.current;
    if (!bridge || !url || userId === undefined || !element) return;
    const life = new AbortController();
    const { signal } = life;
    // Answers that come after the cleanup belong to an earlier opening and are dropped.
    const report = (state: ReaderViewState) => signal.aborted || setViewState(state);
    report({ status: "loading" });
    const unsubscribe = bridge.onState(report);
    bridge
      .open({ url, userId, bounds: boundsOf(element) })
      .catch((error) => report({ status: "error", error: messageOf(error, "操作失败，请重试") }));

    let frame = 0;
    const follow = () => {
      // Many events within one frame end in a single setBounds.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => bridge.setBounds(boundsOf(element)).catch(ignore));
    };
    const observer = new ResizeObserver(follow);
    observer.observe(element);
    window.addEventListener("resize", follow, { signal });
    // Scroll events of inner elements do not bubble, so they are caught in the capture phase.
    window.addEventListener("scroll", follow, { signal, capture: true });

    return () => {
      life.abort();
      cancelAnimationFrame(frame);
      observer.disconnect();
      unsubscribe();
      bridge.close().catch(ignore);
    };
  }, [bridge, url, userId]);

  // An overlay need not cause a resize or a scroll, so the view is hidden and brought back here.
  useEffect(() => {
    if (!url || !area.current) return;
    bridge?.setBounds(suspended ? HIDDEN : visibleBounds(area.current)).catch(ignore);
  }, [bridge, url, suspended]);

  return { area, viewState, reload: () => void bridge?.reload().catch(ignore) };
}
