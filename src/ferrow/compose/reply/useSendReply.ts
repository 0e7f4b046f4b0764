/*
 * Gives the composer its send function for replies. The function completes the request with
 * sender, signature and files, then hands it to the waiting window, which sends it or calls back
 * to reopen it. Reopening puts the email into the stash and points the address at the same
 * message, mode and draft, from which a composer can start again.
 */
import { useQueryClient } from "@tanstack/react-query";
import type { MailConnection, MailMessage } from "common/webmail";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import { closeCompose, type ReplyMode, setAddressKeys } from "../../core/address";
import { analytics } from "../../core/analytics";
import type { NumberedSave } from "../../core/data/rescued-drafts";
import { useSettings } from "../../core/data/settings";
import { procedureOf } from "../../core/rpc";
import { useSession } from "../../core/rpc/session";
import { useActivateMailbox } from "../../frame/active-mailbox";
import type { ForwardedAttachment } from "../fields/ForwardedFiles";
import { serializeAttachments } from "../files/attached-file";
import { type ComposedEmail, senderText, withSignature } from "../rules/outgoing";
import { replyRequest } from "./replyRequest";
import { replyStash, sendAfterWindow } from "./send-window";

interface Reply {
  connection: MailConnection | undefined;
  mode: ReplyMode;
  answered: MailMessage;
  displayNames: ReadonlyMap<string, string>;
  forwarded: ForwardedAttachment[];
  removedForwardKeys: string[];
}

export function useSendReply({
  connection,
  mode,
  answered,
  displayNames,
  forwarded,
  removedForwardKeys,
}: Reply) {
  const queryClient = useQueryClient();
  const activateMailbox = useActivateMailbox();
  const { user, publicOrigin } = useSession().data ?? {};
  const settings = useSettings().data?.settings;

  // The removed files are stashed with the email, or a reopened forward would bring them all back.
  async function reopen(email: ComposedEmail, connectionId: string, sendFailure?: string) {
    // A composer that is open goes first, and saves its own draft.
    flushSync(closeCompose);
    // Also where the mailbox cannot be reached now: the next reply to that message begins with it.
    replyStash.set(answered.id, { ...email, removedForwardKeys, sendFailure });
    // The mailbox has to be active before the address names its thread. On failure the address
    // stays as it is and the stash keeps the email.
    try {
      await activateMailbox(connectionId);
    } catch {
      return void toast.error("Failed to reopen the original mailbox");
    }
    // A null draftId stands for an email that never had a draft.
    setAddressKeys({
      threadId: answered.threadId,
      mode,
      activeReplyId: answered.id,
      draftId: email.draftId ?? null,
    });
  }

  // Resolves once the wait has begun, not once the mail has gone; later failures are reported by
  // the window. It rejects if the mailbox is missing or a file cannot be read, and then nothing is
  // queued.
  return async (email: ComposedEmail, owedSave?: NumberedSave) => {
    if (!connection) throw new Error("The mailbox has not loaded yet");
    // The files are read in full before the wait starts, because the window prepares its request
    // for a leaving page right away and could not wait for them then.
    const request = {
      ...replyRequest(email, {
        answered,
        displayNames,
        forwarded: mode === "forward" ? forwarded : undefined,
      }),
      connectionId: connection.id,
      fromEmail: senderText(email.fromEmail || connection.email, connection.name || user?.name),
      message: withSignature(email.message, settings?.ferrowSignature, publicOrigin),
      attachments: await serializeAttachments(email.attachments),
    };
    sendAfterWindow({
      request,
      isSaved: email.isSaved,
      owedSave,
      // The mailbox id is the one at the time of sending, so the reply reopens there even if the
      // user has since moved to another.
      reopen: (sendFailure) => reopen(email, connection.id, sendFailure),
      onSent() {
        analytics.capture("Reply Email Sent", { mode });
        // Marks as stale each query whose key yields a procedure name, and leaves other cached
        // data alone.
        queryClient.invalidateQueries({ predicate: ({ queryKey }) => procedureOf(queryKey) !== "" });
      },
    });
  };
}
