import type { CalendarEvent } from "common/tasks";
import { addDays, differenceInCalendarDays } from "date-fns";
import { formatClock, formatDate } from "@/core/format/dates";

/** What the panel changes of an event. Moments are instants, or local times without a zone once edited. */
export type EventForm = Pick<
  CalendarEvent,
  "title" | "start_time" | "end_time" | "importance" | "urgency" | "repeat_rule"
> & { description: string };

const instant = (moment: string) => new Date(moment).toISOString();

export const eventFormOf = (event: CalendarEvent): EventForm => ({
  title: event.title,
  description: event.description ?? "",
  start_time: instant(event.start_time),
  end_time: event.end_time && instant(event.end_time),
  importance: event.importance,
  urgency: event.urgency,
  repeat_rule: event.repeat_rule || null,
});

export const eventFormAfterSaving = (form: EventForm, event: CalendarEvent) =>
  eventFormOf({ ...event, ...form });

export const withEventForm = (event: CalendarEvent, form: EventForm): CalendarEvent => ({
  ...event,
  ...form,
  description: form.description || null,
});

export const startDay = (form: Pick<EventForm, "start_time">) => formatDate(form.start_time, "yyyy-MM-dd");
export const startClock = (form: Pick<EventForm, "start_time">) => formatClock(form.start_time);

/**
 * Gives an event another start on the user's calendar. The end moves by as many days; within the day it stays, unless
 * nothing would be left of the event.
 */
export function moveEvent(
  form: Pick<EventForm, "start_time" | "end_time">,
  { day = startDay(form), clock = startClock(form) },
): Pick<EventForm, "start_time" | "end_time"> {
  const start_time = `${day}T${clock}:00`;
  if (!form.end_time) return { start_time, end_time: null };
  const [before, start, end] = [form.start_time, start_time, form.end_time].map((text) => new Date(text)) as [
    Date,
    Date,
    Date,
  ];
  const moved = addDays(end, differenceInCalendarDays(start, before));
  const length = end.getTime() - before.getTime();
  return { start_time, end_time: (moved > start ? moved : new Date(start.getTime() + length)).toISOString() };
}
