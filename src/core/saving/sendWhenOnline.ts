import { ApiError, getAuthToken } from "../api/request";

const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 60_000;
/** A little longer than a request waits for its answer. */
const LONGEST_TRY_MS = 20_000;

interface Sender {
  send(): void;
  pauseMs: number;
  triedAt: number;
  timer?: ReturnType<typeof setTimeout>;
}
const senders = new Map<string, Sender>();

function stopSending(page: string) {
  const sender = senders.get(page);
  if (!sender) return;
  senders.delete(page);
  clearTimeout(sender.timer);
  window.removeEventListener("online", sender.send);
}

/**
 * Calls `send` whenever the network is back, and some time after a failure that `sendLater` hears of, also after its
 * page was left. The next page of that name takes over what was not sent, and this one then sends nothing any more.
 * Gives the function that ends it before.
 */
export function sendWhenOnline(page: string, send: () => void) {
  stopSending(page);
  senders.set(page, { send, pauseMs: FIRST_PAUSE_MS, triedAt: 0 });
  window.addEventListener("online", send);
  return () => {
    if (senders.get(page)?.send === send) stopSending(page);
  };
}

/**
 * Has a failed save tried again: a server that is back does not say so. What it refused would be refused again, and
 * waits for the user. Gives whether the user is to be told: of one failure once, not of every try that follows it.
 */
export function sendLater(page: string, error: unknown) {
  const sender = senders.get(page);
  if (!sender || (error instanceof ApiError && error.status && error.status < 500)) return true;
  const isNews = Date.now() - sender.triedAt > LONGEST_TRY_MS;
  sender.pauseMs = isNews ? FIRST_PAUSE_MS : Math.min(sender.pauseMs * 2, LONGEST_PAUSE_MS);
  const wait = () => {
    sender.timer = setTimeout(tryAgain, sender.pauseMs);
  };
  const tryAgain = () => {
    // Nothing is stored for somebody who has yet to sign in again.
    if (!getAuthToken()) return wait();
    sender.triedAt = Date.now();
    sender.send();
  };
  clearTimeout(sender.timer);
  wait();
  return isNews;
}
