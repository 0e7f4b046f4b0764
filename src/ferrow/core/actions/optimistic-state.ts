import { atom, useAtomValue } from "jotai";
import { selectAtom } from "jotai/utils";
import { useMemo } from "react";

export type MoveDestination = "inbox" | "archive" | "spam" | "snoozed" | "bin";

export type Change =
  | { type: "MOVE"; destination: MoveDestination }
  | { type: "STAR"; starred: boolean }
  | { type: "READ"; read: boolean }
  | { type: "IMPORTANT"; important: boolean }
  | { type: "LABEL"; labelIds: string[]; add: boolean }
  | { type: "SNOOZE"; wakeAt: string }
  | { type: "UNSNOOZE" };

/** A change that the views show before the server has it. */
export type OptimisticAction = Change & { threadIds: string[] };

/** Oldest first. */
export const optimisticActionsAtom = atom<readonly OptimisticAction[]>([]);

/** By the thread's id alone, which no two mailboxes share. */
export const optimisticActionsByThreadAtom = atom((get) => {
  const byThread = new Map<string, OptimisticAction[]>();
  for (const action of get(optimisticActionsAtom)) {
    for (const id of new Set(action.threadIds)) byThread.set(id, [...(byThread.get(id) ?? []), action]);
  }
  return byThread;
});

/**
 * Null leaves the server's value standing. Of two changes of one thing, the later holds. Moves show through
 * `threadRemovalQueue`.
 */
export function optimisticStateOf(actions: readonly OptimisticAction[] = []) {
  const labels = new Map<string, boolean>();
  const state = {
    optimisticStarred: null as boolean | null,
    optimisticRead: null as boolean | null,
    optimisticImportant: null as boolean | null,
  };
  for (const action of actions) {
    if (action.type === "STAR") state.optimisticStarred = action.starred;
    else if (action.type === "READ") state.optimisticRead = action.read;
    else if (action.type === "IMPORTANT") state.optimisticImportant = action.important;
    else if (action.type === "LABEL") for (const id of action.labelIds) labels.set(id, action.add);
  }
  const idsWhere = (added: boolean) => [...labels.keys()].filter((id) => labels.get(id) === added);
  return { ...state, optimisticLabels: { addedLabelIds: idsWhere(true), removedLabelIds: idsWhere(false) } };
}

const areSame = (one: OptimisticAction[] = [], other: OptimisticAction[] = []) =>
  one.length === other.length && one.every((action, index) => action === other[index]);

/** Draws again only for a change of this thread. */
export function useOptimisticThreadState(threadId: string) {
  const actions = useAtomValue(
    useMemo(() => selectAtom(optimisticActionsByThreadAtom, (all) => all.get(threadId), areSame), [threadId]),
  );
  return useMemo(() => optimisticStateOf(actions), [actions]);
}
