/*
 * Draws one day of events: a heading that folds the day and, while it is open, a button for each
 * event. It keeps no state; the parent supplies what is open and selected and hears of clicks
 * through the two callbacks.
 */
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, ChevronRight } from "lucide-react";
import { classes } from "@/core/ui";
import { eventClock } from "./eventTimes";

interface SubscriptionDayProps {
  /**
   * Not shown, but set as data-day on the section, where it can be queried.
   */
  day: string;
  label: string;
  events: CalendarEvent[];
  /**
   * When false, the rows are not rendered at all; the heading still shows their count.
   */
  open: boolean;
  onToggle(): void;
  selectedId: number | undefined;
  onSelect(id: number): void;
}

/**
 * An unselected row gets undefined for aria-current, not false. React would write false out as an
 * attribute, and the `aria-[current]` style, which asks only for its presence, would then colour
 * every row.
 */
export function SubscriptionDay(props: SubscriptionDayProps) {
  const { day, label, events, open, onToggle, selectedId, onSelect } = props;
  return (
    <section aria-label={label} data-day={day} className="pb-3">
      <button
        type="button"
        aria-expanded={open}
        onClick={onToggle}
        className="flex h-9 w-full items-center gap-1.5 rounded-md px-2 text-left font-medium text-muted text-sm transition-colors hover:bg-hover max-md:h-11"
      >
        <ChevronRight
          size={14}
          className={classes("shrink-0 text-faint transition-transform", open && "rotate-90")}
        />
        {label}
        <span className="font-normal text-faint text-xs tabular-nums">{events.length}</span>
      </button>
      {open &&
        events.map((event) => (
          <button
            key={event.id}
            type="button"
            aria-current={event.id === selectedId || undefined}
            onClick={() => onSelect(event.id)}
            className="flex h-9 w-full items-center gap-2.5 rounded-md px-2 text-left text-base transition-colors hover:bg-hover active:bg-pressed aria-[current]:bg-accent-soft max-md:h-12"
          >
            <CalendarDays size={16} className="shrink-0 text-faint" />
            <span className="min-w-0 flex-1 truncate">{event.title}</span>
            <span className="text-faint text-sm tabular-nums">{eventClock(event)}</span>
            <ChevronRight size={14} className="shrink-0 text-faint" />
          </button>
        ))}
    </section>
  );
}
