/*
 * Works out what a reply composer begins with: the head that a mode fills in, or the content of an
 * existing draft. It also gives the files and thread references that go along with the answer.
 * Recipients are reduced to bare addresses here, and names are added again when the request is
 * built.
 */
import type { EmailAlias, MailDraft, MailMessage, Recipient } from "common/webmail";
import type { ReplyMode } from "../../core/address";
import type { ForwardedAttachment } from "../fields/ForwardedFiles";
import { getReplyRecipients, pickOwnAddress } from "../reply-rules/addresses";
import { isInlineAttachment } from "../reply-rules/drafts";
import { stripQuotedContent } from "../reply-rules/quotes";
import { buildReplySubject } from "../reply-rules/subjects";
import type { ComposerStart } from "../state/createComposer";
import { startOfDraft } from "../state/startOfDraft";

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

/**
 * The quote is taken off because replyRequest builds it anew for sending; left in, the answered
 * mail would go out twice.
 */
export const startFromDraft = (draft: MailDraft, answered: MailMessage): ComposerStart => ({
  ...startOfDraft(draft),
  message: stripQuotedContent(draft.content, answered.decodedBody),
});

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

/**
 * Inline and nameless files are left out before positions are counted. The position keeps two
 * equal files apart, as in "0:a.pdf:90" and "1:a.pdf:90", so removing one leaves the other.
 */
export const forwardableFiles = ({ attachments }: MailMessage): ForwardedAttachment[] =>
  attachments
    .filter((attachment) => attachment.filename && !isInlineAttachment(attachment))
    .map(({ filename, size }, position) => ({ key: `${position}:${filename}:${size}`, filename, size }));

/**
 * The answered message's id goes last, after its own references. Blanks are dropped, so a message
 * with neither gives "", which the form turns into undefined.
 */
export const referencesOf = ({ references, messageId }: MailMessage) =>
  [...references.split(/\s+/), messageId].filter(Boolean).join(" ");
