/*
 * Tells whether a thread is starred and offers the action that flips it, judging by the latest
 * message's tags until an optimistic value exists.
 */
import type { MailThread } from "common/webmail";
import { useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { messages } from "../../locales";

export function useStar(threadId: string, { latest }: MailThread) {
  const { optimisticToggleStar } = useOptimisticActions();
  const { optimisticStarred } = useOptimisticThreadState(threadId);
  // A pending false must win over a STARRED tag, which ?? allows and || would not.
  const isStarred = optimisticStarred ?? latest.tags.some(({ name }) => name === "STARRED");
  return {
    isStarred,
    label: messages[isStarred ? "common.threadDisplay.unstar" : "common.threadDisplay.star"](),
    toggle: () => optimisticToggleStar([threadId], !isStarred),
  };
}
