import { useEffect } from "react";

/**
 * Has the browser ask before the page is closed or reloaded with unsaved work, until the function it gives is called.
 * An update asks in the same way before it reloads the page.
 */
export function guardUnload(hasUnsavedWork: () => boolean) {
  const ask = (event: Event) => {
    if (hasUnsavedWork()) event.preventDefault();
  };
  window.addEventListener("beforeunload", ask);
  return () => window.removeEventListener("beforeunload", ask);
}

/**
 * Whether the page, or the mail client in its frame, holds work that a reload would lose. It asks in the way of a
 * browser that is about to leave the page.
 */
export function hasUnsavedWork() {
  // A frame of another origin shows no document, and cannot be asked.
  const framed = [...document.querySelectorAll("iframe")].flatMap(
    (frame) => frame.contentDocument?.defaultView ?? [],
  );
  const refuses = (page: Window) => !page.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  return [window, ...framed].some(refuses);
}

/** `guardUnload` for as long as a component is shown with unsaved work. */
export function useUnloadGuard(isUnsaved: boolean) {
  useEffect(() => (isUnsaved ? guardUnload(() => true) : undefined), [isUnsaved]);
}

/**
 * Asks before another page of the workspace takes the place of this one, whose addresses all begin with `path`. That
 * unmounts this one, so it must be refused before it happens, where the browser can.
 */
export function guardLeaving(path: string, mayLeave: () => boolean) {
  const ask = (event: NavigateEvent) => {
    const [target = ""] = new URL(event.destination.url).hash.slice(1).split("?");
    const isHere = target === path || target.startsWith(`${path}/`);
    if (event.cancelable && event.destination.sameDocument && !isHere && !mayLeave()) event.preventDefault();
  };
  window.navigation?.addEventListener("navigate", ask);
  return () => window.navigation?.removeEventListener("navigate", ask);
}

/** The last moment to save: a phone may end a hidden page without a word. Gives the function that stops it. */
export function onPageHidden(save: () => void) {
  const onHide = () => save();
  const onVisibility = () => document.hidden && save();
  document.addEventListener("visibilitychange", onVisibility);
  window.addEventListener("pagehide", onHide);
  return () => {
    document.removeEventListener("visibilitychange", onVisibility);
    window.removeEventListener("pagehide", onHide);
  };
}
