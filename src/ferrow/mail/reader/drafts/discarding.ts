/*
 * Discards a draft with a chance to undo. The card is hidden at once, while the deletion is handed
 * to `holdBack` together with the ways to send it or to undo it.
 */
import type { QueryClient } from "@tanstack/react-query";
import type { MailMessage } from "common/webmail";
import { toast } from "sonner";
import { holdBack } from "../../../core/actions/holdBack";
import { hideDraft } from "../../../core/data/hidden-drafts";
import { procedureOf, rpcCall } from "../../../core/rpc";

const SHOWING_DRAFTS = ["mail.get", "drafts.forThread", "mail.listThreads", "mail.listUnifiedInbox"];

export function discardDraftWithUndo(draft: MailMessage, draftId: string, queryClient: QueryClient) {
  // Prepared once, so that the normal sending and the one while the page is being left share the
  // same call.
  const deletion = rpcCall("drafts", "delete", { id: draftId });
  const unhide = hideDraft(draft.id);

  async function send() {
    try {
      await deletion.send();
    } catch (error) {
      console.error("Failed to delete draft", error);
      toast.error("Couldn't discard the draft");
      // The server still has the draft, so its card must come back.
      return unhide();
    }
    // It stays hidden: no id is used again, and a refresh that fails must not bring its card back.
    queryClient.invalidateQueries({
      // Only queries of the procedures listed above are refreshed; the rest of the cache is left
      // alone.
      predicate: ({ queryKey }) => SHOWING_DRAFTS.includes(procedureOf(queryKey)),
    });
  }

  const message = draft.isFerrowSuggestion ? "Suggestion dismissed" : "Draft discarded";
  holdBack({ message, send, sendWhileLeaving: deletion.sendWhileLeaving, undo: unhide });
}
