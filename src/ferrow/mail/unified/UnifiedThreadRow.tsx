import type { ThreadListItem } from "common/webmail";
import { useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { memoRow, RowAvatar, RowLines } from "../list/row-content";
import { marksOf } from "../list/row-rules";

interface UnifiedThreadRowProps {
  thread: ThreadListItem;
  isOpen: boolean;
  isOpening: boolean;
  onOpen(thread: ThreadListItem): void;
}

export const UnifiedThreadRow = memoRow(({ thread, isOpen, isOpening, onOpen }: UnifiedThreadRowProps) => {
  const { id, summary } = thread;
  const marks = marksOf(summary, useOptimisticThreadState(summary.latest.threadId));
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
      <RowLines summary={summary} marks={marks} isOpen={isOpen} />
    </button>
  );
});
