import { keyboardLayoutMapper } from "./KeyboardLayoutMapper";

const isMacPlatform = () =>
  /macintosh|mac os x/i.test(navigator.userAgent) ||
  (navigator.platform === "MacIntel" && navigator.maxTouchPoints > 1);

/** The positions to listen for on this keyboard and this system: "control+shift+f". */
export const toHotkeyString = (keys: string[]) =>
  keys
    .map((key) =>
      key === "mod" ? (isMacPlatform() ? "meta" : "control") : keyboardLayoutMapper.positionOf(key),
    )
    .join("+");

const CAPS: Record<string, string> = { meta: "⌘", shift: "⇧", escape: "Esc", backspace: "⌫", click: "Click" };

/** One key cap for each key. */
export function formatShortcutKeys(keys: string[]) {
  const caps: Record<string, string> = {
    ...CAPS,
    ...(isMacPlatform() ? { mod: "⌘", alt: "⌥" } : { mod: "Ctrl", alt: "Alt" }),
  };
  return keys.map((key) =>
    key.length === 1 ? keyboardLayoutMapper.capOf(key).toUpperCase() : (caps[key] ?? key),
  );
}
