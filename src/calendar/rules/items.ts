import { plusDays, toLocalDateText } from "common/days";
import { endAfterMove, repeatStarts } from "common/repeat";
import { splitCodes } from "common/task-codes";
import type { CalendarEvent, Todo } from "common/tasks";
import { addYears, startOfDay } from "date-fns";
import { type BrazilHoliday, type CalendarRange, holidaysInRange } from "@/core/calendar";
import { formatClock } from "@/core/format/dates";

export const HOUR_MS = 3_600_000;

export type CalendarItem = {
  id: number;
  title: string;
  color: string;
  /** "HH:mm" */
  time?: string;
  endTime?: string;
  allDay?: boolean;
  completed?: boolean;
  date?: string;
} & (
  | { type: "event"; raw: CalendarEvent }
  | { type: "todo"; raw: Todo }
  | { type: "holiday"; raw: BrazilHoliday }
);

export interface CalendarFilters {
  showEvents: boolean;
  showTodos: boolean;
  showHolidays: boolean;
  hiddenSources: string[];
  tag: string;
  /** Empty for all, else the id of a list. Tasks of the inbox have its id or none, so that is "inbox,12". */
  list: string;
}

const PRIORITY_COLORS: Record<string, string> = { high: "#ef4444", medium: "#f59e0b" };

/** In milliseconds. An event without an end takes an hour. */
export function spanOf({ start_time, end_time }: Pick<CalendarEvent, "start_time" | "end_time">) {
  const start = Date.parse(start_time);
  return { start, end: end_time ? Date.parse(end_time) : start + HOUR_MS };
}

function occurrences(event: CalendarEvent, window: CalendarRange): CalendarItem[] {
  const span = spanOf(event);
  const first = new Date(span.start);
  const isShown = span.start <= +window.end && span.end >= +window.start;
  const starts = event.repeat_rule
    ? repeatStarts(first, event.repeat_rule, window.start, window.end)
    : isShown
      ? [first]
      : [];
  const { id, title, color, completed, all_day } = event;
  return starts.map((start) => {
    const end = endAfterMove(event, start);
    const raw = {
      ...event,
      series_start_time: event.start_time,
      start_time: start.toISOString(),
      end_time: end?.toISOString() ?? null,
    };
    const times = all_day ? {} : { time: formatClock(start), endTime: end && formatClock(end) };
    return { type: "event", id, title, color, completed, allDay: all_day, raw, ...times };
  });
}

/** Where a link to an event leads. One to a series means its next day, be it today. */
export function linkedStart({ start_time, repeat_rule }: CalendarEvent, now: Date): Date {
  const [first, today] = [new Date(start_time), startOfDay(now)];
  return repeatStarts(first, repeat_rule, today, addYears(today, 1))[0] ?? first;
}

const passes = (todo: Todo, { tag, list }: CalendarFilters) =>
  !todo.abandoned &&
  (!tag || splitCodes(todo.tags).includes(tag)) &&
  (!list || splitCodes(list).includes(String(todo.list_id ?? "inbox")));

/** Holidays first, as every day shows them. A task gets its times from the day on which it stands. */
export function buildCalendarItems(
  { events, todos }: { events: CalendarEvent[]; todos: Todo[] },
  filters: CalendarFilters,
  window: CalendarRange,
): CalendarItem[] {
  const holidays = filters.showHolidays ? holidaysInRange(window.start, window.end) : [];
  const isShown = ({ external_source }: CalendarEvent) =>
    filters.showEvents && !filters.hiddenSources.includes(external_source ?? "");
  return [
    ...holidays.map(
      (raw): CalendarItem => ({
        type: "holiday",
        id: -raw.date.replaceAll("-", ""),
        title: `${raw.title} · ${raw.localName}`,
        color: "#15803d",
        allDay: true,
        date: raw.date,
        raw,
      }),
    ),
    ...events.filter(isShown).flatMap((event) => occurrences(event, window)),
    ...todos
      .filter((todo) => filters.showTodos && passes(todo, filters))
      .map(
        (raw): CalendarItem => ({
          type: "todo",
          id: raw.id,
          title: raw.title,
          color: PRIORITY_COLORS[raw.priority] ?? "#10b981",
          completed: raw.completed,
          raw,
        }),
      ),
  ];
}

function daysOf(item: CalendarItem): [first: string, last: string] {
  if (item.type === "holiday") return [item.raw.date, item.raw.date];
  if (item.type === "todo")
    return [item.raw.start_date || item.raw.due_date || "", item.raw.due_date || item.raw.start_date || ""];
  const { start, end } = spanOf(item.raw);
  // What ends at midnight does not reach the day that begins then.
  return [toLocalDateText(new Date(start)), toLocalDateText(new Date(Math.max(start, end - 1)))];
}

function taskTimes({ start_time, due_time }: Todo, isFirst: boolean, isLast: boolean) {
  const time = (isFirst && start_time) || (isLast && due_time) || undefined;
  return { time, endTime: (isFirst && isLast && due_time) || undefined };
}

/** Of an event on the days after its first. A night goes on from midnight, while a course has its hours on each day. */
function laterTimes({ time, endTime, raw }: CalendarItem & { type: "event" }, isLast: boolean) {
  const isNight = time && formatClock(new Date(spanOf(raw).end)) <= time;
  return isNight ? { time: "00:00", endTime: isLast ? endTime : undefined } : { time, endTime };
}

export type GetDayItems = (day: Date) => CalendarItem[];

/** Deals the items out to their days once, so that no cell searches all of them. */
export function indexByDay(items: CalendarItem[], window: CalendarRange): GetDayItems {
  const [from, until] = [toLocalDateText(window.start), toLocalDateText(window.end)];
  const byDay = new Map<string, CalendarItem[]>();
  for (let day = from; day <= until; day = plusDays(day, 1)) byDay.set(day, []);
  for (const item of items) {
    const [first, last] = daysOf(item);
    for (const [date, ofDay] of byDay) {
      if (date < first || date > last) continue;
      const [isFirst, isLast] = [date === first, date === last];
      if (item.type === "todo") ofDay.push({ ...item, date, ...taskTimes(item.raw, isFirst, isLast) });
      else if (item.type === "event" && !isFirst) ofDay.push({ ...item, ...laterTimes(item, isLast) });
      else ofDay.push(item);
    }
  }
  // Holidays and whole days first; what begins at the same time keeps its order.
  for (const ofDay of byDay.values()) ofDay.sort((a, b) => (a.time ?? "").localeCompare(b.time ?? ""));
  return (day) => byDay.get(toLocalDateText(day)) ?? [];
}
