import type { SendEmailRequest } from "common/webmail";
import { toast } from "sonner";
import { guardUnload } from "@/core/saving";
import { holdBack } from "../../core/actions/holdBack";
import { hideDraft } from "../../core/data/hidden-drafts";
import { forgetRescued, type NumberedSave, rescueDraft } from "../../core/data/rescued-drafts";
import { rpcCall, rpcClient } from "../../core/rpc";
import { messages } from "../../locales";
import { describeFailure } from "../describeFailure";
import type { ComposedEmail } from "../rules/outgoing";
import { tellRejected } from "../tellRejected";

export interface StashedReply extends ComposedEmail {
  removedForwardKeys: string[];
  /** Why it did not go. */
  sendFailure?: string;
}

/** Replies that were taken back or did not go, by the id of the answered message, until a composer takes them. */
export const replyStash = new Map<string, StashedReply>();

interface WaitingReply {
  request: SendEmailRequest;
  /** Whether the draft holds the files of the request. */
  isSaved: boolean;
  /** Where the server does not have its text. */
  owedSave?: NumberedSave;
  onSent(): void;
  reopen(sendFailure?: string): void;
}

/** Sends a reply in five seconds, unless it is taken back. The wait belongs to the page, not to a composer. */
export function sendAfterWindow({ request, isSaved, owedSave, onSent, reopen }: WaitingReply) {
  const stopGuarding = guardUnload(() => true);
  const showDraft = request.draftId ? hideDraft(request.draftId) : undefined;
  if (owedSave) rescueDraft(owedSave);
  const forgetOwed = () => owedSave && forgetRescued(owedSave);
  function takeBack(sendFailure?: string) {
    forgetOwed();
    reopen(sendFailure);
  }

  async function send() {
    const id = toast.loading("Sending…");
    try {
      const result = await rpcClient.mail.send.mutate(request);
      toast.success(messages["pages.createEmail.emailSent"](), { id });
      forgetOwed();
      tellRejected(result);
      onSent();
    } catch (error) {
      console.error("Failed to send reply", error);
      showDraft?.();
      const usualTitle = messages["pages.createEmail.failedToSendEmail"]();
      const { title, message, text } = describeFailure(error, usualTitle);
      toast.error(title, {
        id,
        description: message,
        // Without a draft this toast is the only way back to the files.
        duration: isSaved ? 10_000 : Number.POSITIVE_INFINITY,
        action: { label: "Reopen", onClick: () => takeBack(text) },
      });
    }
    stopGuarding();
  }

  holdBack({
    message: "Sending…",
    send,
    sendWhileLeaving: rpcCall("mail", "send", request).sendWhileLeaving,
    undo() {
      stopGuarding();
      showDraft?.();
      takeBack();
    },
  });
}
