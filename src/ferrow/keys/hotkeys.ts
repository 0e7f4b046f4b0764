import { useLayoutEffect } from "react";
import { isComposing } from "@/core/ui/composition";
import { isComposeOpen, readAddressKey } from "../core/address";
import { createKeyMatcher } from "./createKeyMatcher";
import { type HotkeyScope, shortcutTable } from "./shortcutTable";

interface Binding {
  keys: string[];
  /** Without one it always listens. */
  scope?: HotkeyScope;
  preventDefault?: boolean;
  /** For a command of the browser, which no field takes for text. */
  inFields?: boolean;
  run(event: KeyboardEvent): void;
}

const bindings = new Set<Binding>();
const activeScopes = new Set<HotkeyScope>(["global", "navigation"]);

export const enableScope = (scope: HotkeyScope) => void activeScopes.add(scope);
export const disableScope = (scope: HotkeyScope) => void activeScopes.delete(scope);

/** Switches a scope on or off, and off when the caller goes. */
export function useHotkeyScope(scope: HotkeyScope, isActive = true) {
  useLayoutEffect(() => {
    (isActive ? enableScope : disableScope)(scope);
    return () => disableScope(scope);
  }, [scope, isActive]);
}

function useBindings(own: Binding[]) {
  useLayoutEffect(() => {
    for (const binding of own) bindings.add(binding);
    return () => {
      for (const binding of own) bindings.delete(binding);
    };
  });
}

type HotkeyOptions = Pick<Binding, "scope" | "preventDefault" | "inFields"> & { enabled?: boolean };

/** A key that the table does not list: "j", "ArrowDown", "mod+Enter". It repeats while it is held. */
export function useHotkey(
  hotkey: string,
  run: Binding["run"],
  { enabled = true, ...options }: HotkeyOptions = {},
) {
  useBindings(enabled ? [{ keys: hotkey.split("+"), run, ...options }] : []);
}

/** Binds those rows of a scope whose action has a handler. A key that is held acts once. */
export function useShortcutBindings(scope: HotkeyScope, handlers: Record<string, () => void>) {
  const rows = shortcutTable.filter((row) => row.scope === scope && row.action in handlers);
  useBindings(rows.map((row) => ({ ...row, run: ({ repeat }) => repeat || handlers[row.action]?.() })));
}

const FIELD_ROLES =
  "searchbox slider spinbutton menuitem menuitemcheckbox menuitemradio option radio textbox".split(" ");

const takesKeys = (target: HTMLElement) =>
  target.isContentEditable ||
  target.matches("input:not([type=checkbox]), textarea, select") ||
  FIELD_ROLES.includes(target.role ?? "");

/** What one writes with: "r", "g d", "1" and "?", but not "mod+z" or "ArrowUp". */
const isTyped = ({ keys }: Binding) => keys.every((key) => key.length === 1 || key === "shift");

function listeningAt(target: EventTarget | undefined) {
  const element = target instanceof HTMLElement ? target : document.body;
  if (readAddressKey("isCommandPaletteOpen")) return [];
  const isField = takesKeys(element);
  // Letters that miss the mail that is being written do nothing to it, nor to others.
  const isWriting = activeScopes.has("compose") || isComposeOpen();
  const active = [...bindings].filter(
    (binding) =>
      (!binding.scope || activeScopes.has(binding.scope)) &&
      (!isField || binding.inFields) &&
      !(isWriting && isTyped(binding)),
  );
  // No key reaches the mail behind a dialog or a menu. What has the focus in a dialog may have been disabled.
  const isCovered =
    element.closest("[role=dialog], [role=alertdialog], [role=menu]") ??
    document.querySelector("[data-modal][data-state=open]");
  return isCovered ? active.filter(({ scope }) => scope === "global" || scope === "compose") : active;
}

/** Hears the keyboard until the function that it gives is called. */
export function listenToKeys() {
  const { press, release, forget } = createKeyMatcher();
  const listening = new AbortController();
  const { signal } = listening;

  function onKeyDown(event: KeyboardEvent) {
    // A browser that fills in a form sends key events without a key.
    if (!event.code || event.defaultPrevented || isComposing(event)) return;
    const heard = listeningAt(event.composedPath()[0]);
    for (const { preventDefault, run } of press(event, heard)) {
      if (preventDefault) event.preventDefault();
      run(event);
    }
    // What is typed into a field begins no shortcut.
    if (heard.every(({ inFields }) => inFields)) forget();
  }

  document.addEventListener("keydown", onKeyDown, { signal });
  document.addEventListener("keyup", (event) => event.code && release(event), { signal, capture: true });
  for (const type of ["blur", "focus", "contextmenu", "visibilitychange", "pointerdown"]) {
    addEventListener(type, forget, { signal });
  }
  return () => listening.abort();
}
