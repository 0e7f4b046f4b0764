import type { MailDraft } from "common/webmail";
import { Loader, X } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { toast } from "sonner";
import { closeCompose, readAddressKey, setAddressKeys } from "../core/address";
import { analytics } from "../core/analytics";
import { hasDraftToOpen } from "../core/data/rescued-drafts";
import { useSettings } from "../core/data/settings";
import { Button } from "../core/kit/Button";
import { rpcClient } from "../core/rpc";
import { useSession } from "../core/rpc/session";
import { messages } from "../locales";
import { EmailComposer } from "./EmailComposer";
import { serializeAttachments } from "./files/attached-file";
import { replyModeOf } from "./reply-rules/drafts";
import { type ComposedEmail, senderText, toNamedRecipient, withSignature } from "./rules/outgoing";
import { ComposerContext } from "./state/context";
import { useDraftsAtRest } from "./state/leaving";
import { startOfDraft } from "./state/startOfDraft";
import { useHostedComposer } from "./state/useHostedComposer";
import { tellRejected } from "./tellRejected";
import { useSendingMailbox } from "./useSendingMailbox";
import { useStartingDraft } from "./useStartingDraft";

const Frame = ({ onClose, children }: { onClose(): void; children: ReactNode }) => (
  <div className="m-auto flex max-h-full w-full max-w-191.5 flex-col gap-1 p-2 max-md:h-full md:pb-12">
    <Button variant="ghost" size="xs" className="self-start px-2 font-normal" onClick={onClose}>
      <X />
      esc
    </Button>
    {children}
  </div>
);

const LoadingDraft = () => (
  <Frame onClose={closeCompose}>
    <p
      role="status"
      className="flex h-125 items-center justify-center gap-2 rounded-xl border border-line-strong text-muted"
    >
      <Loader aria-hidden className="size-4 animate-spin" />
      Loading draft...
    </p>
  </Frame>
);

function NewMail({ draft }: { draft?: MailDraft }) {
  const { connectionId, connection, aliases, sendFrom } = useSendingMailbox(draft?.connectionId);
  const { user, publicOrigin } = useSession().data ?? {};
  const settings = useSettings().data?.settings;
  const [start] = useState(() => (draft ? startOfDraft(draft) : {}));

  async function send({ to, cc, bcc, subject, message, attachments, fromEmail, ...draft }: ComposedEmail) {
    const result = await rpcClient.mail.send.mutate({
      connectionId,
      to: to.map(toNamedRecipient),
      cc: cc?.map(toNamedRecipient),
      bcc: bcc?.map(toNamedRecipient),
      subject,
      message: withSignature(message, settings?.ferrowSignature, publicOrigin),
      attachments: await serializeAttachments(attachments),
      fromEmail: senderText(
        fromEmail || connection?.email || user?.email || "",
        connection?.name || user?.name,
      ),
      draftId: draft.draftId,
      writer: draft.writer,
      sendsAgain: draft.sendsAgain,
    });
    const copies = [cc?.length && "CC", bcc?.length && "BCC"].filter(Boolean).join(" and ");
    analytics.capture(copies ? `Create Email Sent with ${copies}` : "Create Email Sent");
    toast.success(messages["pages.createEmail.emailSentSuccessfully"]());
    tellRejected(result);
  }

  const composer = useHostedComposer({ start, connectionId, onSendEmail: send, onClose: closeCompose });
  return (
    <Frame onClose={composer.close}>
      <ComposerContext value={composer}>
        <EmailComposer
          from={{ connectionId, aliases, isGiven: false, onMailbox: sendFrom }}
          className="h-125 max-md:max-h-none max-md:grow"
        />
      </ComposerContext>
    </Frame>
  );
}

function ContinuedDraft({ draftId }: { draftId: string }) {
  const { draft, failure } = useStartingDraft(draftId);
  const [isGivenUp, setGivenUp] = useState(false);
  useEffect(() => {
    if (!failure) return;
    console.error("Failed to load draft", failure);
    toast.error("Failed to load draft");
    // What is written now becomes a new draft, and leaves the unread one alone.
    setAddressKeys({ draftId: null });
    setGivenUp(true);
  }, [failure]);
  // Sent from here, a reply or forward would go without its original.
  useEffect(() => {
    if (!draft?.original) return;
    const { threadId, messageId, isForwarded } = draft.original;
    const mode = isForwarded ? "forward" : replyModeOf(draft);
    setAddressKeys({ isComposeOpen: null, threadId, mode, activeReplyId: messageId });
  }, [draft]);
  if (isGivenUp) return <NewMail />;
  return draft && !draft.original ? <NewMail draft={draft} /> : <LoadingDraft />;
}

function NamedDraft() {
  const [draftId] = useState(() => readAddressKey("draftId"));
  return draftId ? <ContinuedDraft draftId={draftId} /> : <NewMail />;
}

/** Writes a new mail, or goes on with the draft that the address names at the opening. */
export function CreateEmail() {
  const [hasDraft] = useState(hasDraftToOpen);
  const isAtRest = useDraftsAtRest();
  if (!hasDraft) return <NewMail />;
  return isAtRest ? <NamedDraft /> : <LoadingDraft />;
}
