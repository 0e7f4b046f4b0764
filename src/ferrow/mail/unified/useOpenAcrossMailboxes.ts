/*
 * Opens a thread from a list that mixes mailboxes. If the thread belongs to another mailbox, the
 * open one is closed and the mailbox is switched before anything is shown; a failed switch, or a
 * folder left meanwhile, ends the matter there. After that a draft is resumed, while any other
 * thread is shown and, if the settings allow, marked as read in the background.
 */
import { useQueryClient } from "@tanstack/react-query";
import type { ThreadListItem } from "common/webmail";
import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { showThread } from "../../core/address";
import { useSettings } from "../../core/data/settings";
import { clearBulkSelectionAtom, store } from "../../core/data/view-state";
import { getActiveConnectionId, rpcClient } from "../../core/rpc";
import { refreshLists } from "../../core/rpc/refreshLists";
import { useActivateMailbox } from "../../frame/active-mailbox";
import { messages } from "../../locales";
import { resumeDraft } from "../list/DraftRow";
import { useSteadyHandler } from "../list/useSteadyHandler";

/** The reader works on the active mailbox, so a thread of another one is shown only after the switch. */
export function useOpenAcrossMailboxes(folder: string) {
  const queryClient = useQueryClient();
  const activate = useActivateMailbox();
  // Counts as on until the settings have loaded, since only an explicit false turns it off.
  const autoRead = useSettings().data?.settings.autoRead !== false;
  const [openingId, setOpeningId] = useState<string>();

  const visit = useRef({ hasEnded: false });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each folder is a visit of its own
  useEffect(() => {
    // A new object per visit, so the cleanup ends just that one. A shared flag would be reset by
    // the next folder, and a late switch would then open its thread there.
    const current = { hasEnded: false };
    visit.current = current;
    return () => {
      current.hasEnded = true;
    };
  }, [folder]);

  /** False when it failed, or when the user has gone elsewhere meanwhile. */
  async function switchFor(threadId: string, connectionId: string) {
    // Taken before the wait: afterwards the ref may already hold the next visit.
    const { current } = visit;
    setOpeningId(threadId);
    showThread(null);
    try {
      await activate(connectionId);
      return !current.hasEnded;
    } catch (error) {
      console.error("[UnifiedInbox] Failed to switch account", error);
      toast.error(messages["common.navUser.failedToSwitchAccount"]());
      return false;
    } finally {
      // Runs on success and failure alike; an id left behind would make open ignore further
      // clicks.
      setOpeningId(undefined);
    }
  }

  const open = useSteadyHandler(async ({ id, connectionId = "", summary }: ThreadListItem) => {
    // One switch at a time: a second click during it is dropped, not queued.
    if (openingId) return;
    if (connectionId !== getActiveConnectionId() && !(await switchFor(id, connectionId))) return;
    store.set(clearBulkSelectionAtom);
    if (folder === "draft") return resumeDraft(id);
    showThread(id);
    if (!autoRead || !summary.hasUnread) return;
    // Not awaited, so the thread shows at once. The lists are refreshed only after the server has
    // accepted the change.
    rpcClient.mail.markAsRead.mutate({ ids: [id], connectionId }).then(
      () => refreshLists(queryClient),
      () => toast.error("Failed to mark as read"),
    );
  });

  return { open, openingId };
}
