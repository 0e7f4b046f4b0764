/*
 * Draws one thread of the unified list as a button, with its marks taken from the summary and the
 * optimistic state, and hands the whole thread to onOpen on a click.
 */
import type { ThreadListItem } from "common/webmail";
import { useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { memoRow, RowAvatar, RowLines } from "../list/row-content";
import { marksOf } from "../list/row-rules";

interface UnifiedThreadRowProps {
  thread: ThreadListItem;
  /** In the folders of one's own mail. */
  ownAddress?: string;
  isOpen: boolean;
  isOpening: boolean;
  onOpen(thread: ThreadListItem): void;
}

export const UnifiedThreadRow = memoRow((props: UnifiedThreadRowProps) => {
  const { thread, ownAddress, isOpen, isOpening, onOpen } = props;
  const { id, summary } = thread;
  // The optimistic state is looked up by the latest message's threadId, not by the row's own id.
  const marks = marksOf(summary, useOptimisticThreadState(summary.latest.threadId));
  // False becomes undefined so that React leaves the aria attributes out instead of writing
  // "false".
  return (
    <button
      type="button"
      data-thread-id={id}
      aria-current={isOpen || undefined}
      aria-busy={isOpening || undefined}
      className="thread-row"
      onClick={() => onOpen(thread)}
    >
      <RowAvatar summary={summary} />
      <RowLines {...{ summary, marks, isOpen, ownAddress }} />
    </button>
  );
});
