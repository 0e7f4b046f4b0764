import { toLocalDateText } from "common/days";
import { endAfterMove, repeatStarts } from "common/repeat";
import type { CalendarEvent, Todo } from "common/tasks";
import { addDays, addMilliseconds, isSameDay } from "date-fns";
import { type AgendaView, agendaDayLabel, agendaWindow, dueDayOf, parseDay } from "./dates";

/** One group of the day agenda. */
export interface AgendaBucket {
  key: string;
  label: string;
  todos: Todo[];
  events: CalendarEvent[];
}

/** The occurrences of an event that touch the range. Those of a series carry its own start beside theirs. */
export function expandEventOccurrences(event: CalendarEvent, from: Date, until: Date): CalendarEvent[] {
  const seriesStart = new Date(event.start_time);
  if (Number.isNaN(seriesStart.getTime())) return [];
  const duration = event.end_time ? Math.max(0, Date.parse(event.end_time) - seriesStart.getTime()) || 0 : 0;
  const earliest = addMilliseconds(from, -duration);
  if (!event.repeat_rule) return seriesStart >= earliest && seriesStart <= until ? [event] : [];
  return repeatStarts(seriesStart, event.repeat_rule, earliest, until).map((start) => ({
    ...event,
    start_time: start.toISOString(),
    end_time: endAfterMove(event, start)?.toISOString() ?? null,
    series_start_time: event.start_time,
  }));
}

/** The days of the range that an occurrence touches. One that ends at midnight does not reach the next day. */
function daysTouched(event: CalendarEvent, from: Date, until: Date): Date[] {
  const start = new Date(event.start_time);
  const end = new Date(event.end_time ?? event.start_time);
  const last = end > start ? addMilliseconds(end, -1) : start;
  const days: Date[] = [];
  for (let day = from; day <= until; day = addDays(day, 1))
    if (isSameDay(day, start) || (start < day && day <= last)) days.push(day);
  return days;
}

/** Tasks and event occurrences by day, overdue tasks first. The search text filters the events alone. */
export function buildAgendaBuckets(
  todos: Todo[],
  events: CalendarEvent[],
  view: AgendaView,
  now = new Date(),
  query = "",
): AgendaBucket[] {
  const { start, end } = agendaWindow(view, now);
  const today = toLocalDateText(now);
  const first = toLocalDateText(start);
  const last = toLocalDateText(end);
  const buckets = new Map<string, AgendaBucket>();
  const bucket = (key: string, label: () => string) => {
    const known = buckets.get(key);
    if (known) return known;
    const added: AgendaBucket = { key, label: label(), todos: [], events: [] };
    buckets.set(key, added);
    return added;
  };

  for (const todo of todos) {
    const day = todo.abandoned ? null : dueDayOf(todo);
    if (!day) continue;
    if (day < today && view !== "tomorrow") bucket("overdue", () => "已过期").todos.push(todo);
    else if (day >= first && day <= last)
      bucket(day, () => agendaDayLabel(parseDay(day) ?? start, now)).todos.push(todo);
  }

  const wanted = query.trim().toLowerCase();
  for (const event of events) {
    if (!`${event.title} ${event.description ?? ""}`.toLowerCase().includes(wanted)) continue;
    for (const occurrence of expandEventOccurrences(event, start, end))
      for (const day of daysTouched(occurrence, start, end))
        bucket(toLocalDateText(day), () => agendaDayLabel(day, now)).events.push(occurrence);
  }

  const rank = ({ key }: AgendaBucket) => (key === "overdue" ? "" : key);
  return [...buckets.values()].sort((a, b) => (rank(a) < rank(b) ? -1 : 1));
}

export type AgendaGrouping = "default" | "time" | "none";

/** The groups that the agenda shows: its days, one for all, or tasks apart from subscribed calendars. */
export function groupAgendaBuckets(
  buckets: AgendaBucket[],
  todos: Todo[],
  grouping: AgendaGrouping,
): AgendaBucket[] {
  if (grouping === "time") return buckets;
  const dated = new Set(buckets.flatMap((bucket) => bucket.todos));
  const shown = todos.filter((todo) => dated.has(todo));
  // An occurrence stands in the bucket of each day it touches.
  const events = [
    ...new Map(
      buckets.flatMap((bucket) => bucket.events).map((event) => [`${event.id} ${event.start_time}`, event]),
    ).values(),
  ];
  const groups: AgendaBucket[] =
    grouping === "none"
      ? [{ key: "all", label: "", todos: shown, events }]
      : [
          {
            key: "default-tasks",
            label: "待办",
            todos: shown,
            events: events.filter((event) => !event.external_source),
          },
          {
            key: "calendar-subscriptions",
            label: "日历订阅",
            todos: [],
            events: events.filter((event) => event.external_source),
          },
        ];
  return groups.filter((group) => group.todos.length > 0 || group.events.length > 0);
}
