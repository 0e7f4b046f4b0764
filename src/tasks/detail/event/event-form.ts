import { plusDays } from "common/days";
import type { CalendarEvent } from "common/tasks";
import { addDays, addMilliseconds, differenceInCalendarDays } from "date-fns";
import { formatClock, formatDate, formatTimestamp } from "@/core/format/dates";
import { changedFields } from "@/core/keep-known";
import type { FieldNames } from "@/core/saving/edits";

/** What the panel changes of an event. Moments are as on the user's clock: "2025-05-02 09:30", or empty for none. */
export type EventForm = Pick<CalendarEvent, "title" | "importance" | "urgency" | "repeat_rule"> &
  EventTimes & {
    description: string;
  };

export interface EventTimes {
  start: string;
  end: string;
}

export const EVENT_FIELD_NAMES: FieldNames<EventForm> = {
  title: "标题",
  description: "描述",
  start: "时间",
  end: "时间",
  importance: null,
  urgency: null,
  repeat_rule: null,
};

export const eventFormOf = (event: CalendarEvent): EventForm => ({
  title: event.title,
  description: event.description ?? "",
  start: formatTimestamp(event.start_time),
  end: event.end_time ? formatTimestamp(event.end_time) : "",
  importance: event.importance,
  urgency: event.urgency,
  repeat_rule: event.repeat_rule || null,
});

/** With its zone, since the server may be in another one. */
const toMoment = (clock: string) => new Date(clock.replace(" ", "T")).toISOString();

/** What the form changes in the event, as the server takes it. */
export function eventChanges(form: EventForm, event: CalendarEvent): Partial<CalendarEvent> {
  const { start, end, description, ...fields } = changedFields(eventFormOf(event), form);
  return {
    ...fields,
    ...(description !== undefined && { description: description || null }),
    ...(start !== undefined && { start_time: toMoment(start) }),
    ...(end !== undefined && { end_time: end ? toMoment(end) : null }),
  };
}

export const startDay = ({ start }: Pick<EventTimes, "start">) => formatDate(start, "yyyy-MM-dd");
export const startClock = ({ start }: Pick<EventTimes, "start">) => formatClock(start);

/**
 * Gives an event another start on the user's calendar. The end moves by as many days; within the day it stays, unless
 * nothing would be left of the event. The day may be that of an occurrence so many days into the series.
 */
export function moveEvent(
  times: EventTimes,
  { day, clock = startClock(times) }: { day?: string; clock?: string },
  daysIntoSeries = 0,
): EventTimes {
  const start = `${day ? plusDays(day, -daysIntoSeries) : startDay(times)} ${clock}`;
  if (!times.end) return { start, end: "" };
  const moved = addDays(times.end, differenceInCalendarDays(start, times.start));
  const length = +new Date(times.end) - +new Date(times.start);
  return { start, end: formatTimestamp(moved > new Date(start) ? moved : addMilliseconds(start, length)) };
}
