/*
 * Turns a composed email and the message it answers into the part of a send request that holds
 * recipients, thread headers and the quoted original. The sender, the final text and the attached
 * files are added by the caller.
 */
import type { MailMessage, SendEmailRequest } from "common/webmail";
import { formatListDate, parseDateValue } from "../../core/text/dates";
import type { ForwardedAttachment } from "../fields/ForwardedFiles";
import { toRecipient } from "../reply-rules/addresses";
import { buildForwardedQuote, buildReplyQuote } from "../reply-rules/quotes";
import type { ComposedEmail } from "../rules/outgoing";
import { referencesOf } from "./reply-start";

interface Answering {
  answered: MailMessage;
  displayNames: ReadonlyMap<string, string>;
  /** Given for a forward alone. */
  forwarded?: ForwardedAttachment[];
}

/** The part of a request that says whom a reply is for and what it answers. */
export function replyRequest(email: ComposedEmail, { answered, displayNames, forwarded }: Answering) {
  // The composer holds plain texts; a name typed there wins, and otherwise the one known from the
  // thread is used.
  const recipient = (text: string) => toRecipient(text, displayNames);
  const date = formatListDate(parseDateValue(answered.receivedOn));
  // The quote builders expect a readable date and a body, which replace or join the message's own
  // fields.
  const quoted = { ...answered, date, body: answered.decodedBody };
  // An empty list of forwarded files still makes a forward, since [] is truthy and not undefined.
  // Only a missing list gives a reply and its quote.
  return {
    to: email.to.map(recipient),
    cc: email.cc?.map(recipient),
    bcc: email.bcc?.map(recipient),
    subject: email.subject,
    draftId: email.draftId,
    writer: email.writer,
    sendsAgain: email.sendsAgain,
    headers: { "In-Reply-To": answered.messageId, References: referencesOf(answered) },
    threadId: answered.threadId,
    replyToMessageId: answered.id,
    isForward: forwarded !== undefined,
    originalMessage: forwarded ? buildForwardedQuote(quoted) : buildReplyQuote(quoted),
    forwardAttachments: forwarded?.map(({ filename, size }) => ({ filename, size })),
  } satisfies Partial<SendEmailRequest>;
}
