import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { focusedIn } from "./viewport";

const TEXT_FIELD = '[contenteditable="true"], textarea, input:not([type="hidden"], [hidden])';
const FOCUSABLE =
  'button:enabled, a[href], input:enabled, textarea:enabled, select:enabled, summary, [tabindex="0"], [contenteditable="true"]';

const focus = (element: Element | null | undefined) =>
  (element as HTMLElement | null | undefined)?.focus?.({ preventScroll: true });

/** What has the focus, also a field in the mail client's frame. */
function findFocused() {
  const focused = focusedIn(document);
  return focused?.matches("body") ? document.activeElement : focused;
}

const DIALOGS = '[data-modal], [data-popover][role="dialog"]';

/** Keeps the Tab key inside a dialog while it is the topmost. A menu that it opened sees to the key itself. */
export function keepTabInside(event: KeyboardEvent, dialog: HTMLElement) {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  if ([...document.querySelectorAll(DIALOGS)].at(-1) !== dialog) return;
  const active = document.activeElement;
  if (!dialog.contains(active) && active?.closest("[data-popover]")) return;
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && stop.checkVisibility(),
  );
  const end = event.shiftKey ? stops[0] : stops.at(-1);
  const inside = dialog.contains(active) && active !== dialog;
  if (stops.length > 0 && inside && active !== end) return;
  event.preventDefault();
  focus(event.shiftKey ? stops.at(-1) : stops[0]);
}

/** Gives the focus back to what had it first, when this closes with the focus inside. */
export function useFocusBack() {
  const [opener] = useState(findFocused);
  useEffect(
    () => () => {
      if (document.activeElement === document.body) focus(opener);
    },
    [opener],
  );
}

/** Gives the focus back to the control that started an action and was disabled while that ran. */
export function useFocusThrough(isBusy: boolean) {
  const before = useRef<Element>(null);
  useLayoutEffect(() => {
    if (isBusy) before.current = document.activeElement;
    else if (document.activeElement === document.body) focus(before.current);
  }, [isBusy]);
}

/** After a press on a button that took the focus along: who was asked whether to leave, and stays, goes on typing. */
export function returnFocus(button: Element, before: Element | null) {
  // By then a dialog that closes is gone.
  queueMicrotask(() => {
    const holder = document.activeElement;
    if (button.isConnected && (holder === button || holder === document.body)) focus(before);
  });
}

/** What had the focus before each dialog. */
const openers = new WeakMap<Element, Element | null>();

/** Where the focus goes back to. A dialog that took the place of another leads to where that one was opened. */
function wayBack(opener: Element | null | undefined) {
  let target = opener;
  while (target && !target.isConnected) {
    const dialog = target.closest("[data-modal]");
    target = dialog && openers.get(dialog);
  }
  return target;
}

/**
 * The focus of a dialog that covers the page: it starts inside, on the first button or text field unless the content
 * takes it, stays inside, and goes back in the end. The dialog's element carries `data-modal`.
 */
export function useModalFocus(dialog: RefObject<HTMLElement | null>, startInField = false) {
  const [focusedBefore] = useState(findFocused);
  const starts = useRef(startInField);

  useEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const contentTookFocus = element.contains(document.activeElement);
    const opener = contentTookFocus ? focusedBefore : findFocused();
    openers.set(element, opener);
    if (!contentTookFocus) {
      const field = starts.current ? element.querySelector(TEXT_FIELD) : null;
      focus(field ?? element.querySelector("button"));
    }
    const onKeyDown = (event: KeyboardEvent) => keepTabInside(event, element);
    document.addEventListener("keydown", onKeyDown);
    return () => {
      document.removeEventListener("keydown", onKeyDown);
      // A dialog that opened as this one closed keeps the focus.
      const holder = document.activeElement?.closest("[data-modal]") ?? element;
      if (holder === element) focus(wayBack(opener));
    };
  }, [dialog, focusedBefore]);
}
