import { endAfterMove } from "common/repeat";
import type { CalendarEvent } from "common/tasks";

/** An occurrence stands for its whole series, which begins at the first one. */
export function seriesOf({ series_start_time, ...event }: CalendarEvent): CalendarEvent {
  const start_time = series_start_time ?? event.start_time;
  return {
    ...event,
    start_time,
    end_time: endAfterMove(event, new Date(start_time))?.toISOString() ?? null,
  };
}
