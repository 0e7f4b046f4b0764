import { useLayoutEffect, useSyncExternalStore } from "react";
import { useLocation } from "react-router";

/** The view state that lives in the address. Read it here: the router's own `search` does not follow these writes. */
export type AddressKey =
  | "threadId"
  | "reading"
  | "draftId"
  | "mode"
  | "activeReplyId"
  | "to"
  | "isComposeOpen"
  | "isCommandPaletteOpen"
  | "labels"
  | "category"
  | "folder"
  | "from";

const listeners = new Set<() => void>();
const notify = () => {
  for (const listener of [...listeners]) listener();
};

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const readAddressKey = (key: AddressKey) => new URLSearchParams(location.search).get(key);

/** Holds at once, also outside a component. Null removes a key; the history gets no new entry. */
export function setAddressKeys(keys: Partial<Record<AddressKey, string | null>>) {
  const address = new URL(location.href);
  for (const [key, value] of Object.entries(keys)) {
    if (value === null) address.searchParams.delete(key);
    else if (value !== undefined) address.searchParams.set(key, value);
  }
  if (address.href === location.href) return;
  history.replaceState(history.state, "", address);
  notify();
}

/** Draws again only when what it picks has changed: a row can ask whether it is the open one. */
export const useFromAddress = <Picked extends string | boolean | null>(pick: () => Picked) =>
  useSyncExternalStore(subscribe, pick);

export const useAddressKey = (key: AddressKey) => useFromAddress(() => readAddressKey(key));

/** Tells the readers of keys when the router has moved. */
export function FollowRouter() {
  const place = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: every move is a reason
  useLayoutEffect(notify, [place]);
  return null;
}

const NO_DRAFT = { draftId: null, mode: null, activeReplyId: null, to: null };

export const isComposeOpen = () => readAddressKey("isComposeOpen") === "true";
export const openCompose = () => setAddressKeys({ ...NO_DRAFT, isComposeOpen: "true" });
export const closeCompose = () => setAddressKeys({ ...NO_DRAFT, isComposeOpen: null });

export type ReplyMode = "reply" | "replyAll" | "forward";

/** The draft in the address belongs to the message that it answers: another message begins without one. */
export function openReply(mode: ReplyMode, messageId: string) {
  const draftId = readAddressKey("activeReplyId") === messageId ? undefined : null;
  setAddressKeys({ mode, activeReplyId: messageId, draftId });
}

export const closeReply = () => setAddressKeys({ mode: null, activeReplyId: null, draftId: null });

/** A reply that is open belongs to the thread that is left. Null closes the reader. */
export function showThread(threadId: string | null) {
  if (threadId === readAddressKey("threadId")) return;
  setAddressKeys(isComposeOpen() ? { threadId } : { threadId, ...NO_DRAFT });
}
