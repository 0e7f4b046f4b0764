/*
 * Draws a draft in the mail list and reopens it in the composer when clicked. The open state lives
 * in the address, so `MailList` can resume a draft from the keyboard through the same
 * `resumeDraft`.
 */
import type { ThreadListItem } from "common/webmail";
import { setAddressKeys } from "../../core/address";
import { useListDate } from "../../core/text/dates";
import { subjectText, trimToWordChars } from "../../core/text/names";
import { memoRow } from "./row-content";

/**
 * `MailList` passes this to the virtual list as the row height, so it has to change together with
 * the row's layout.
 */
export const DRAFT_ROW_HEIGHT = 60;

/**
 * The keys of an open thread and its reply are cleared in the same step that names the draft, so
 * the address never asks for both.
 */
export const resumeDraft = (draftId: string) =>
  setAddressKeys({
    threadId: null,
    mode: null,
    activeReplyId: null,
    to: null,
    draftId,
    isComposeOpen: "true",
  });

interface DraftRowProps {
  thread: ThreadListItem;
  isKeyboardFocused: boolean;
}

export const DraftRow = memoRow(({ thread: { id, summary }, isKeyboardFocused }: DraftRowProps) => {
  const { to, subject, receivedOn } = summary.latest;
  const date = useListDate(receivedOn);
  return (
    <button
      type="button"
      data-chosen={isKeyboardFocused || undefined}
      className="thread-row flex-col items-stretch gap-0.5"
      onClick={() => resumeDraft(id)}
    >
      <span className="flex items-center justify-between gap-2">
        <span className="truncate font-medium text-base/5">
          {trimToWordChars(to[0]?.name || to[0]?.email) || "No Recipient"}
        </span>
        <time className="shrink-0 text-faint text-xs">{date}</time>
      </span>
      <span className="truncate text-muted">{subjectText(subject)}</span>
    </button>
  );
});
