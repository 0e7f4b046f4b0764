/*
 * Rules that read a draft for its card: which kind of reply it is, which message it belongs under,
 * and what text and recipients sum it up. They change nothing that is passed in.
 */
import { onOneLine } from "common/text";
import type { MailMessage, MailMessageRow } from "common/webmail";
import { isAnswerTo, replyModeOf } from "../../../compose/reply-rules/drafts";
import { parseWithoutQuotes } from "../../../compose/reply-rules/quotes";
import { forwardPrefixPattern } from "../../../compose/reply-rules/subjects";
import type { ReplyMode } from "../../../core/address";

/**
 * The subject is tested first, so a draft with a forward prefix is a forward whatever
 * `replyModeOf` would say.
 */
export const draftReplyMode = (draft: MailMessageRow): ReplyMode =>
  forwardPrefixPattern.test(draft.subject) ? "forward" : replyModeOf(draft);

/** By the id of the message that each draft answers, else of the last one. */
export function groupDraftsByAnchor(messages: MailMessage[], drafts: MailMessage[]) {
  const byAnchor = new Map<string, MailMessage[]>();
  for (const draft of drafts) {
    // If a draft answers several messages, the first in the array wins. With no messages at all
    // there is no anchor, and the draft is left out of the map.
    const anchor = messages.find((message) => isAnswerTo(draft, message)) ?? messages.at(-1);
    if (anchor) byAnchor.set(anchor.id, [...(byAnchor.get(anchor.id) ?? []), draft]);
  }
  return byAnchor;
}

export function draftSnippet({ decodedBody, title }: MailMessage) {
  const body = parseWithoutQuotes(decodedBody);
  // `textContent` would include the text of these elements.
  for (const unseen of body.querySelectorAll("style, script")) unseen.remove();
  // `textContent` puts nothing between blocks: "Hi" and "Bob" in two paragraphs would read "HiBob"
  // without the added space.
  for (const line of body.querySelectorAll("p, div, li, br")) line.after(" ");
  return onOneLine(body.textContent.trim() || title);
}

/**
 * With Ann and Bob in `to` and Cy in `cc` this gives "Ann +2". A blank name falls back to the
 * address, and without any address the result is undefined, which the card shows as "No
 * recipients".
 */
export function draftRecipientSummary({ to, cc }: MailMessageRow) {
  const [first, ...others] = [...to, ...cc].filter(({ email }) => email);
  return first && (first.name?.trim() || first.email) + (others.length > 0 ? ` +${others.length}` : "");
}
