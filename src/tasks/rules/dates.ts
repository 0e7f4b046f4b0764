import { toLocalDateText } from "common/days";
import type { Todo } from "common/tasks";
import {
  addDays,
  differenceInCalendarDays,
  endOfDay,
  isSaturday,
  isWeekend,
  nextMonday as mondayAfter,
  startOfDay,
} from "date-fns";
import { formatComingDay, formatDate, formatDayInYear } from "@/core/format/dates";

/** Days are local calendar days written "yyyy-MM-dd", so they compare and sort as texts. */
export const formatDay = toLocalDateText;

/** Local midnight of the day that a text begins with, or null when that is no date. */
export function parseDay(text: string | null | undefined): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})/.exec(text ?? "");
  return parts && monthDay(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]));
}

/** A task's due day, without what some servers append to it. */
export const dueDayOf = (todo: Pick<Todo, "due_date">) => todo.due_date?.slice(0, 10) || null;

export function isOverdue(todo: Pick<Todo, "due_date" | "completed">, today = formatDay(new Date())) {
  const day = dueDayOf(todo);
  return day !== null && !todo.completed && day < today;
}

export function isDueTodayOrOverdue(
  todo: Pick<Todo, "due_date" | "completed" | "abandoned">,
  today = formatDay(new Date()),
) {
  const day = dueDayOf(todo);
  return day !== null && !todo.completed && !todo.abandoned && day <= today;
}

export function dueLabel(date: string | null | undefined, time?: string | null, now = new Date()) {
  const day = parseDay(date);
  if (!day) return "";
  const label = formatComingDay(day, now);
  return time ? `${label} ${time}` : label;
}

const shortDay = (day: Date) => `${day.getMonth() + 1}/${day.getDate()}`;

export function dateRangeLabel(
  todo: Pick<Todo, "start_date" | "start_time" | "due_date" | "due_time">,
  now = new Date(),
) {
  const start = parseDay(todo.start_date);
  const due = parseDay(todo.due_date);
  if (start && due && formatDay(start) !== formatDay(due)) {
    const range = `${shortDay(start)}–${shortDay(due)}`;
    return todo.due_time ? `${range} ${todo.due_time}` : range;
  }
  return dueLabel(todo.due_date || todo.start_date, todo.due_time || todo.start_time, now);
}

export const comingSaturday = (now = new Date()) =>
  formatDay(isSaturday(now) ? now : addDays(now, 6 - now.getDay()));

export const nextMonday = (now = new Date()) => formatDay(mondayAfter(now));

export type AgendaView = "today" | "tomorrow" | "week";

/** The days that an agenda shows, from the first midnight to the last moment. */
export function agendaWindow(view: AgendaView, now = new Date()) {
  const start = addDays(startOfDay(now), view === "tomorrow" ? 1 : 0);
  return { start, end: endOfDay(addDays(start, view === "week" ? 6 : 0)) };
}

export function agendaDayLabel(date: Date, now = new Date()) {
  const near = ["今天，", "明天，"][differenceInCalendarDays(date, now)] ?? "";
  return `${near}${formatDayInYear(date, now)}，${formatDate(date, "EEEE")}`;
}

/** The day itself, or the Monday after a weekend day. */
export const firstWeekdayFrom = (day: Date) => (isWeekend(day) ? mondayAfter(day) : day);

/**
 * The day with a weekday (0 is Sunday): the next one from today, or that of this or the following weeks, which run
 * from Monday to Sunday.
 */
export function weekdayOf(today: Date, weekday: number, weeksAhead: number | "nearest") {
  if (weeksAhead === "nearest") return addDays(today, (weekday - today.getDay() + 7) % 7);
  const fromMonday = ((weekday + 6) % 7) - ((today.getDay() + 6) % 7);
  return addDays(today, fromMonday + 7 * weeksAhead);
}

/** A day of the month that lies `monthIndex` months after January, or null when that month lacks the day. */
export function monthDay(year: number, monthIndex: number, day: number) {
  const date = new Date(year, monthIndex, day);
  return day >= 1 && date.getDate() === day ? date : null;
}

/** "HH:mm", or null for what no clock shows. */
export const clockText = (hour: number, minute: number) =>
  hour <= 23 && minute <= 59 ? [hour, minute].map((part) => `${part}`.padStart(2, "0")).join(":") : null;
