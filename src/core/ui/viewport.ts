import { useEffect, useSyncExternalStore } from "react";

const watchMedia = (condition: string) =>
  typeof matchMedia === "function" ? matchMedia(condition) : undefined;
const paper = watchMedia("print");

/** Paper is as narrow as a phone. A document that is printed alone stays as it is, with the caret in it. */
const isPrintedAlone = () => paper?.matches === true && document.querySelector("[data-printed]") !== null;

function watchWidth(condition: string) {
  const query = watchMedia(condition);
  let isMet = query?.matches ?? false;
  return {
    matches() {
      if (query && !isPrintedAlone()) isMet = query.matches;
      return isMet;
    },
    subscribe(onChange: () => void) {
      query?.addEventListener("change", onChange);
      return () => query?.removeEventListener("change", onChange);
    },
  };
}

const phone = watchWidth("(max-width: 767.98px)");
const wide = watchWidth("(min-width: 1024px)");

export const useIsMobile = () => useSyncExternalStore(phone.subscribe, phone.matches);
/** Whether there is room for a record beside its list. */
export const useIsWide = () => useSyncExternalStore(wide.subscribe, wide.matches);

interface Size {
  width: number;
  height: number;
}

interface Measured extends Size {
  innerHeight: number;
  /** The focus is in a text field. */
  editing: boolean;
}

/** Tells an open keyboard from a turned phone, by the tallest viewport seen at this width. */
export function watchKeyboard(baseline: Size, { width, height, innerHeight, editing }: Measured) {
  const turned = Math.abs(width - baseline.width) > 80;
  const before = turned ? { width, height } : baseline;
  const tallest = Math.max(editing ? before.height : height, innerHeight);
  return {
    baseline: { width: before.width, height: tallest },
    keyboardOpen: editing && tallest - height > 140,
  };
}

export const TEXT_FIELD =
  'input:not([type="checkbox"]):not([type="radio"]), textarea, [contenteditable]:not([contenteditable="false"])';

/** That of the mail client, which stands in a frame; nothing for a frame of another site. */
export const documentIn = (element: Element | null) =>
  element instanceof HTMLIFrameElement ? element.contentDocument : null;

export function focusedIn(page: Document): Element | null {
  const framed = documentIn(page.activeElement);
  return framed ? focusedIn(framed) : page.activeElement;
}

/** Whether somebody writes: what comes by itself then leaves them the focus. */
export const hasTextFocus = () => focusedIn(document)?.matches(TEXT_FIELD) ?? false;

/** Keeps the size of what the on-screen keyboard leaves visible on the document root. */
export function useMobileViewportVars() {
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!viewport) return;
    const root = document.documentElement;
    let baseline: Size = { width: viewport.width, height: viewport.height };
    let frame = 0;

    const update = () => {
      if (Math.abs(viewport.scale - 1) > 0.001) return;
      const { width, height, offsetTop } = viewport;
      const field = focusedIn(document);
      const editing = field?.matches(TEXT_FIELD) ?? false;
      // Of what happens within a frame, the page itself hears nothing.
      if (editing) field?.addEventListener("blur", updateSoon, { once: true });
      const seen = watchKeyboard(baseline, { width, height, innerHeight: window.innerHeight, editing });
      baseline = seen.baseline;
      root.style.setProperty("--mobile-viewport-height", `${Math.round(height)}px`);
      root.style.setProperty("--mobile-viewport-top", `${Math.round(offsetTop)}px`);
      root.dataset.mobileKeyboardOpen = String(seen.keyboardOpen);
    };
    const updateSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(update);
    };

    update();
    const sources: [EventTarget, string][] = [
      [viewport, "resize"],
      [viewport, "scroll"],
      [document, "focusin"],
      [document, "focusout"],
    ];
    for (const [target, type] of sources) target.addEventListener(type, updateSoon);
    return () => {
      cancelAnimationFrame(frame);
      for (const [target, type] of sources) target.removeEventListener(type, updateSoon);
      root.style.removeProperty("--mobile-viewport-height");
      root.style.removeProperty("--mobile-viewport-top");
      delete root.dataset.mobileKeyboardOpen;
    };
  }, []);
}
