import { isComposeOpen, showThread, useFromAddress } from "../../core/address";
import { useHotkey } from "../../keys/hotkeys";
import type { ThreadNavigation } from "../thread-navigation";

/** A key that is held would open dozens of mails within a second, and leave them behind as read. */
const once =
  (act: () => void) =>
  ({ repeat }: KeyboardEvent) =>
    repeat || act();

export function useReaderKeys(navigation: ThreadNavigation) {
  const options = { scope: "thread-display", enabled: !useFromAddress(isComposeOpen) } as const;
  useHotkey("Escape", () => showThread(null), options);
  useHotkey("ArrowUp", once(navigation.previous), { ...options, preventDefault: true });
  useHotkey("ArrowDown", once(navigation.next), { ...options, preventDefault: true });
}
