import { isComposeOpen, showThread, useFromAddress } from "../../core/address";
import { useHotkey } from "../../keys/hotkeys";
import type { ThreadNavigation } from "../thread-navigation";

export function useReaderKeys(navigation: ThreadNavigation) {
  const options = { scope: "thread-display", enabled: !useFromAddress(isComposeOpen) } as const;
  useHotkey("Escape", () => showThread(null), options);
  useHotkey("ArrowUp", navigation.previous, { ...options, preventDefault: true });
  useHotkey("ArrowDown", navigation.next, { ...options, preventDefault: true });
}
