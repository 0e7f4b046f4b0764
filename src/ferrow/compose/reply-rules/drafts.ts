/*
 * Matches drafts with the messages they answer, and settles from recipients and headers which
 * reply mode or kind of attachment is at hand. Message ids are compared without angle brackets and
 * case.
 */
import type { MailAttachment, MailMessageRow } from "common/webmail";
import type { ReplyMode } from "../../core/address";
import { forwardPrefixPattern } from "./subjects";

const normalizeMessageId = (text = "") => text.trim().replace(/^<|>$/g, "").toLowerCase();

type Threaded = Pick<MailMessageRow, "id" | "messageId" | "inReplyTo" | "subject" | "isDraft">;

/**
 * A message without an id is answered by no draft; otherwise two blank ids would match.
 */
export const isAnswerTo = (draft: Threaded, message: Threaded) =>
  normalizeMessageId(message.messageId) !== "" &&
  normalizeMessageId(draft.inReplyTo) === normalizeMessageId(message.messageId);

/** The draft to go on with. `messages` holds the thread's messages and its drafts. */
export function findReplyDraft<Message extends Threaded>(
  messages: Message[],
  answered: Threaded,
  mode: ReplyMode,
  isLatest: boolean,
) {
  const candidates = messages.filter(
    ({ isDraft, subject }) => isDraft && forwardPrefixPattern.test(subject) === (mode === "forward"),
  );
  const answer = candidates.findLast((draft) => isAnswerTo(draft, answered));
  if (answer || !isLatest) return answer;
  // A draft that names no message here still belongs to the latest one. One that answers another
  // message of the thread is left to that message.
  const others = messages.filter(({ id, isDraft }) => !isDraft && id !== answered.id);
  return candidates.findLast((draft) => !others.some((other) => isAnswerTo(draft, other)));
}

/**
 * One address in "to" and one in "cc" already make a reply to all.
 */
export const replyModeOf = ({ to, cc }: Record<"to" | "cc", unknown[]>): ReplyMode =>
  to.length + cc.length > 1 ? "replyAll" : "reply";

export function isInlineAttachment({ headers }: Pick<MailAttachment, "headers">) {
  const header = (wanted: string) => headers.find(({ name }) => name.toLowerCase() === wanted)?.value ?? "";
  return header("content-disposition").toLowerCase().startsWith("inline") && header("content-id") !== "";
}
