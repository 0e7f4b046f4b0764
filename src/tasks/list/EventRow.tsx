/*
 * Draws a calendar event in the look of a task row, with the end of the line left to the caller.
 * Selection comes from outside; the row marks it with aria-current, and its effect uses that same
 * mark to decide whether keyboard focus should return here.
 */
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, Check } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import "./TodoTaskRow.css";

interface EventRowProps {
  event: CalendarEvent;
  isSelected: boolean;
  onSelect(): void;
  /** What stands at the end of the line. */
  children: ReactNode;
}

export function EventRow({ event, isSelected, onSelect, children }: EventRowProps) {
  // Completion counts only for events without an external source.
  const isDone = event.completed && !event.external_source;
  const Mark = isDone ? Check : CalendarDays;
  const row = useRef<HTMLButtonElement>(null);

  // The panel of the event takes the focus away with it when it closes. One that shows another event does not close.
  useEffect(() => {
    // Only a selected row leaves a cleanup behind, which runs when it is deselected or unmounted.
    if (!isSelected) return;
    return () => {
      // The new selection is already in the document by now, so a marked row means that the panel
      // moved on to another record. Focus resting on body shows that nothing else has taken it,
      // and only then is it reclaimed.
      const isClosed = !document.querySelector(".task-row[aria-current]");
      if (isClosed && document.activeElement === document.body) row.current?.focus({ preventScroll: true });
    };
  }, [isSelected]);

  return (
    <button
      ref={row}
      type="button"
      className="task-row"
      aria-current={isSelected || undefined}
      data-done={isDone || undefined}
      onClick={onSelect}
    >
      <span className="grid w-8 shrink-0 place-items-center text-faint max-md:h-12 max-md:w-11">
        <Mark
          size={17}
          strokeWidth={1.5}
          aria-hidden="true"
          className={isDone ? "text-success" : undefined}
        />
      </span>
      <span className="task-title flex-1 max-md:text-lg">{event.title}</span>
      <span className="ml-2 flex shrink-0 items-center gap-2 text-muted text-xs tabular-nums">
        {children}
      </span>
    </button>
  );
}
