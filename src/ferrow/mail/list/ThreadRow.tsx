/*
 * Draws one thread of the list with its avatar or selection tick, its text lines, label chips and,
 * under the pointer, its quick actions. Marks are the summary overlaid with optimistic changes, so
 * a row shows an action at once. A click on the row is handed to the list, which decides between
 * selecting and opening; only the tick changes the selection by itself.
 */
import { toggledList } from "common/collections";
import type { MailLabel, ThreadListItem } from "common/webmail";
import { Check } from "lucide-react";
import type { MouseEvent } from "react";
import { useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { LabelChips } from "../LabelChips";
import { memoRow, RowAvatar, RowLines } from "./row-content";
import { marksOf } from "./row-rules";
import { readSelection, setSelection, useIsBulkSelected } from "./selection";
import { ThreadRowActions } from "./ThreadRowActions";
import { useRowPointer } from "./useRowPointer";

interface ThreadRowProps {
  thread: ThreadListItem;
  folder: string;
  /** In the folder "sent". */
  ownAddress?: string;
  /**
   * Means the thread shown in the reader, whereas `isKeyboardFocused` is the row marked by the
   * keys; both can be true at once.
   */
  isOpen: boolean;
  isKeyboardFocused: boolean;
  highlight: string;
  userLabels: MailLabel[];
  onClick(thread: ThreadListItem, event: MouseEvent): void;
}

export const ThreadRow = memoRow((props: ThreadRowProps) => {
  const { thread, folder, ownAddress, isOpen, isKeyboardFocused, highlight, userLabels, onClick } = props;
  const { id, summary } = thread;
  const marks = marksOf(summary, useOptimisticThreadState(id));
  const isBulkSelected = useIsBulkSelected(id);
  const [isHovered, pointer] = useRowPointer(id);
  // With an own address, as in the folder "sent", this is `false` and no chips are drawn.
  // Otherwise the chips follow the order of `userLabels`, and label ids without a user label are
  // left out.
  const chips = ownAddress === undefined && (
    <LabelChips labels={userLabels.filter((label) => marks.labelIds.includes(label.id))} />
  );
  // `ThreadContextMenu` finds the row through `data-thread-id`. The `|| undefined` removes an
  // attribute altogether, since React would write `data-chosen="false"`, which a selector for the
  // bare attribute still matches.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the keys for all its rows
    // biome-ignore lint/a11y/noStaticElementInteractions: it holds buttons of its own
    <div
      data-thread-id={id}
      data-chosen={isBulkSelected || isKeyboardFocused || undefined}
      aria-current={isOpen || undefined}
      className="thread-row"
      onClick={(event) => onClick(thread, event)}
      {...pointer}
    >
      {isBulkSelected ? (
        <button
          type="button"
          aria-label="取消选择"
          className="mt-1 flex size-8 shrink-0 items-center justify-center rounded-full bg-accent text-on-accent"
          onClick={(event) => {
            // Without this the click would also reach the row, whose handler would change the
            // selection again or open the mail.
            event.stopPropagation();
            setSelection(toggledList(readSelection(), id));
          }}
        >
          <Check className="size-4" />
        </button>
      ) : (
        <RowAvatar summary={summary} />
      )}
      <RowLines {...{ summary, marks, isOpen, ownAddress, highlight, chips }} />
      {isHovered && <ThreadRowActions threadId={id} folder={folder} marks={marks} />}
    </div>
  );
});
