import type { CalendarEvent } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";

export interface StoredEvent extends Stored, Omit<CalendarEvent, "id" | "series_start_time"> {}

const HOUR = 3_600_000;

/** One record for a whole series: the client works out its occurrences. */
export function createEvents({ data, clock }: Backend) {
  const events = data.collection<StoredEvent>("calendar_event");

  function mayTouch(event: StoredEvent, start: number, end: number): boolean {
    const begins = Date.parse(event.start_time);
    const shortest = event.all_day ? 24 * HOUR : HOUR;
    const ends = Math.max(event.end_time ? Date.parse(event.end_time) : 0, begins + shortest);
    return begins <= end && (Boolean(event.repeat_rule) || ends >= start);
  }

  return {
    events,
    /** Everything that may occur between two moments, by start. */
    list: (user: number, start = Number.NEGATIVE_INFINITY, end = Number.POSITIVE_INFINITY) =>
      events
        .list(user)
        .filter((event) => mayTouch(event, start, end))
        .sort((a, b) => Date.parse(a.start_time) - Date.parse(b.start_time) || a.id - b.id),
    create(user: number, fields: Omit<StoredEvent, "id" | "revision" | "created_at" | "updated_at">) {
      const now = clock.now().toISOString();
      return events.insert(user, { ...fields, created_at: now, updated_at: now });
    },
    change: (user: number, id: number, patch: Partial<Omit<StoredEvent, "id" | "revision">>) =>
      events.update(user, id, { ...patch, updated_at: clock.now().toISOString() }),
  };
}
