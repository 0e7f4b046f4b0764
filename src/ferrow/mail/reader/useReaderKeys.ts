import type { MailThread } from "common/webmail";
import { isComposeOpen, showThread, useFromAddress } from "../../core/address";
import { useHotkey } from "../../keys/hotkeys";
import type { ThreadNavigation } from "../thread-navigation";
import { usePrint } from "./print/usePrint";

/** A key that is held would open dozens of mails within a second, and leave them behind as read. */
const once =
  (act: () => void) =>
  ({ repeat }: KeyboardEvent) =>
    repeat || act();

export function useReaderKeys(navigation: ThreadNavigation, thread: MailThread | undefined) {
  const { printThread } = usePrint();
  const options = { scope: "thread-display", enabled: !useFromAddress(isComposeOpen) } as const;
  useHotkey("Escape", () => showThread(null), options);
  useHotkey("ArrowUp", once(navigation.previous), { ...options, preventDefault: true });
  useHotkey("ArrowDown", once(navigation.next), { ...options, preventDefault: true });
  // The browser would print the window, with as much of the mail as is in sight.
  const print = once(() => thread && printThread(thread));
  useHotkey("mod+p", print, {
    ...options,
    enabled: options.enabled && thread !== undefined,
    preventDefault: true,
    inFields: true,
  });
}
