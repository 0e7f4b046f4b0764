import type { EmailAlias, MailDraft, MailMessage, Recipient } from "common/webmail";
import type { ReplyMode } from "../../core/address";
import type { ForwardedAttachment } from "../fields/ForwardedFiles";
import { filesOfDraft } from "../files/attached-file";
import { getReplyRecipients, pickOwnAddress, toRecipient } from "../reply-rules/addresses";
import { isInlineAttachment } from "../reply-rules/drafts";
import { stripQuotedContent } from "../reply-rules/quotes";
import { buildReplySubject } from "../reply-rules/subjects";
import type { ComposerStart } from "../state/createComposer";

const addressesOf = (recipients: Recipient[]) => recipients.map(({ email }) => email);

/** What a mode fills in. */
export function prefillOf(
  answered: MailMessage,
  mode: ReplyMode,
  ownAddresses: string[],
  aliases: EmailAlias[],
) {
  const { to, cc } = getReplyRecipients(answered, mode, ownAddresses);
  return {
    to: addressesOf(to),
    cc: addressesOf(cc),
    subject: buildReplySubject(answered.subject, mode),
    fromEmail: pickOwnAddress(answered, aliases),
  };
}

export type ComposerPrefill = ReturnType<typeof prefillOf>;

export function startFromDraft(draft: MailDraft, answered: MailMessage): ComposerStart {
  // What is half typed stays as it is.
  const addresses = (texts: string[]) => addressesOf(texts.map((text) => toRecipient(text)));
  return {
    draftId: draft.id,
    readAt: Number(draft.rawMessage.internalDate),
    fromEmail: addresses([draft.fromEmail])[0],
    to: addresses(draft.to),
    cc: addresses(draft.cc),
    bcc: addresses(draft.bcc),
    subject: draft.subject,
    message: stripQuotedContent(draft.content, answered.decodedBody),
    attachments: filesOfDraft(draft),
    compression: draft.compression,
  };
}

/** From the draft as the thread shows it, where the draft itself cannot be read. */
export const startFromMessage = (
  draftId: string,
  { to, cc, bcc, subject, decodedBody }: MailMessage,
  answered: MailMessage,
): ComposerStart => ({
  draftId,
  to: addressesOf(to),
  cc: addressesOf(cc),
  bcc: addressesOf(bcc),
  subject,
  message: stripQuotedContent(decodedBody, answered.decodedBody),
});

export const forwardableFiles = ({ attachments }: MailMessage): ForwardedAttachment[] =>
  attachments
    .filter((attachment) => attachment.filename && !isInlineAttachment(attachment))
    .map(({ filename, size }, position) => ({ key: `${position}:${filename}:${size}`, filename, size }));

export const referencesOf = ({ references, messageId }: MailMessage) =>
  [...references.split(/\s+/), messageId].filter(Boolean).join(" ");
