import { toggledList } from "common/collections";
import type { ListedMessage, ThreadSummary } from "common/webmail";
import type { optimisticStateOf } from "../../core/actions/optimistic-state";

/** A thread's marks, with the changes that the server does not have yet. */
export function marksOf({ labels, hasUnread }: ThreadSummary, pending: ReturnType<typeof optimisticStateOf>) {
  const { addedLabelIds, removedLabelIds } = pending.optimisticLabels;
  return {
    isUnread: !(pending.optimisticRead ?? !hasUnread),
    isStarred: pending.optimisticStarred ?? labels.some(({ id }) => id === "STARRED"),
    isImportant: pending.optimisticImportant ?? labels.some(({ id }) => id === "IMPORTANT"),
    labelIds: [...labels.map(({ id }) => id), ...addedLabelIds].filter((id) => !removedLabelIds.includes(id)),
  };
}

export type ThreadMarks = ReturnType<typeof marksOf>;

export const senderText = ({ sender }: ListedMessage) =>
  sender.name?.trim().replace(/^["']|["']$/g, "") || sender.email;

/** Whom a thread of one's own is with: those it went to, or who answered last. */
export function recipientsText(latest: ListedMessage, ownAddress: string) {
  const others = latest.to.filter(({ email }) => email.toLowerCase() !== ownAddress.toLowerCase());
  return others.map(({ name, email }) => name || email).join(", ") || senderText(latest);
}

type HeldKeys = Pick<MouseEvent, "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

/** Undefined for a plain click, which opens the thread instead. */
export function selectionAfterClick(
  selected: string[],
  id: string,
  listed: { id: string }[],
  keys: HeldKeys,
) {
  if (keys.ctrlKey || keys.metaKey) return toggledList(selected, id);
  if (!keys.shiftKey) return undefined;
  const index = listed.findIndex((thread) => thread.id === id);
  return keys.altKey && index >= 0 ? listed.slice(index).map((thread) => thread.id) : [id];
}
