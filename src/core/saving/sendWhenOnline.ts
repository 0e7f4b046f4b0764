const senders = new Map<string, () => void>();

/**
 * Calls `send` whenever the network is back, also after its page was left. The next page of that name takes over what
 * was not sent, and this one then sends nothing any more.
 */
export function sendWhenOnline(page: string, send: () => void) {
  const last = senders.get(page);
  if (last) window.removeEventListener("online", last);
  senders.set(page, send);
  window.addEventListener("online", send);
}
