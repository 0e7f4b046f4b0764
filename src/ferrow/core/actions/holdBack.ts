import { toast } from "sonner";

const UNDO_MS = 5000;

interface HeldBack {
  message: string;
  /** After the five seconds, or when its toast was pushed away. */
  send(): void;
  /** Instead of `send`, when the page goes: it must begin its request at once, as `RpcCall.sendWhileLeaving` does. */
  sendWhileLeaving(): void;
  undo(): void;
}

const waiting = new Set<() => void>();

// A frame that is removed gets no "beforeunload".
globalThis.addEventListener?.("pagehide", () => {
  for (const leave of [...waiting]) leave();
});

/**
 * Shows something as done and gives five seconds to take it back. Exactly one of its three ends runs, once. Returns
 * what takes it back, which does nothing once it was sent.
 */
export function holdBack({ message, send, sendWhileLeaving, undo }: HeldBack) {
  function end(way: () => void) {
    // First, since closing a toast calls its handler.
    if (!waiting.delete(leave)) return;
    clearTimeout(clock);
    toast.dismiss(toastId);
    way();
  }
  const leave = () => end(sendWhileLeaving);
  const takeBack = () => end(undo);
  waiting.add(leave);
  const toastId = toast(message, {
    duration: UNDO_MS,
    action: { label: "Undo", onClick: takeBack },
    onAutoClose: () => end(send),
    onDismiss: () => end(send),
  });
  // The toasts share a clock that stands in a hidden tab and under the pointer, also when one is taken from under it.
  const clock = setTimeout(() => end(send), UNDO_MS);
  return takeBack;
}
