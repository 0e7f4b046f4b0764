import { type CalendarEvent, EVENT_DEFAULTS } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { defineTable } from "../core/tables";

export interface StoredEvent extends Stored, Omit<CalendarEvent, "id" | "revision" | "series_start_time"> {}
export const EVENT = defineKind<StoredEvent>("calendar_event");

type Fields = Omit<StoredEvent, "id" | "revision" | "created_at" | "updated_at">;

/** For rooms whose records point at events: called in the transaction that deletes these. */
export const WHEN_EVENTS_ERASED = defineTable<(backend: Backend, events: ReadonlySet<number>) => void>();

const HOUR = 3_600_000;

/** One record for a whole series: the client works out its occurrences. */
export function createEvents(backend: Backend) {
  const { data, clock } = backend;
  const events = data.collection(EVENT);

  function mayTouch(event: StoredEvent, start: number, end: number): boolean {
    const begins = Date.parse(event.start_time);
    const shortest = event.all_day ? 24 * HOUR : HOUR;
    const ends = Math.max(event.end_time ? Date.parse(event.end_time) : 0, begins + shortest);
    return begins <= end && (Boolean(event.repeat_rule) || ends >= start);
  }

  function find(user: number, id: number) {
    const event = events.get(user, id);
    if (!event) throw notFound("日程不存在或已被删除");
    return event;
  }

  /** For the agent: a change here would not reach the outside calendar, and it would report one that did. */
  function findToWrite(user: number, id: number) {
    const event = find(user, id);
    if (event.external_source) throw new Refusal(403, "订阅日历的日程只能查看，请在原日历中修改");
    return event;
  }

  return {
    events,
    /** Everything that may occur between two moments, by start. */
    list: (user: number, start = Number.NEGATIVE_INFINITY, end = Number.POSITIVE_INFINITY) =>
      events
        .list(user)
        .filter((event) => mayTouch(event, start, end))
        .sort((a, b) => Date.parse(a.start_time) - Date.parse(b.start_time) || a.id - b.id),
    find,
    findToWrite,
    create(user: number, wanted: Pick<Fields, "title" | "start_time"> & Partial<Fields>) {
      const now = clock.now().toISOString();
      return events.insert(user, { ...EVENT_DEFAULTS, ...wanted, created_at: now, updated_at: now });
    },
    change(user: number, id: number, patch: Partial<Fields>) {
      find(user, id);
      return events.update(user, id, { ...patch, updated_at: clock.now().toISOString() });
    },
    remove: (user: number, id: number) =>
      data.transaction(() => {
        find(user, id);
        events.remove(user, id);
        for (const forget of WHEN_EVENTS_ERASED.rows(backend)) forget(backend, new Set([id]));
      }),
  };
}
