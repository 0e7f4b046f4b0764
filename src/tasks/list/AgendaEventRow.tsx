/*
 * Draws one calendar event as a button in the agenda: a mark, the title, the name of its external
 * source if it has one, and its time. A click hands the whole event back through onSelect.
 */
import type { CalendarEvent } from "common/tasks";
import { format } from "date-fns";
import { CalendarDays, Check } from "lucide-react";
import { eventClock } from "../subscriptions/eventTimes";
import { calendarSourceName } from "../subscriptions/subscriptions";

interface AgendaEventRowProps {
  event: CalendarEvent;
  /**
   * Puts the day before the time, without leading zeros: 7 March becomes "3/7 ".
   */
  showsDay: boolean;
  onSelect(event: CalendarEvent): void;
}

export function AgendaEventRow({ event, showsDay, onSelect }: AgendaEventRowProps) {
  const source = event.external_source;
  // An event from an external source is never shown as done, even if its completed flag is set; it
  // keeps the calendar mark and plain title.
  const isDone = event.completed && !source;
  const Mark = isDone ? Check : CalendarDays;
  return (
    <button
      type="button"
      className="flex h-11 w-full items-center gap-1 border-line border-b pr-3 pl-1.5 text-left transition-colors hover:bg-hover focus-visible:-outline-offset-2 max-md:pl-0.5"
      onClick={() => onSelect(event)}
    >
      <span className="grid w-8 shrink-0 place-items-center text-faint max-md:w-11">
        <Mark size={16} aria-hidden="true" className={isDone ? "text-success" : undefined} />
      </span>
      <span
        className={isDone ? "min-w-0 flex-1 truncate text-faint line-through" : "min-w-0 flex-1 truncate"}
      >
        {event.title}
      </span>
      {source && <span className="ml-2 text-faint text-xs max-md:hidden">{calendarSourceName(source)}</span>}
      <span className="ml-2 text-muted text-xs tabular-nums">
        {showsDay && format(event.start_time, "M/d ")}
        {eventClock(event)}
      </span>
    </button>
  );
}
