import { monthDay, toLocalDateText } from "common/days";
import type { Todo } from "common/tasks";
import {
  addDays,
  differenceInCalendarDays,
  endOfDay,
  isSaturday,
  nextMonday as mondayAfter,
  startOfDay,
} from "date-fns";
import { formatComingDay, formatDate, formatDayInYear } from "@/core/format/dates";

/** Local midnight of the day that a text begins with, or null when that is no date. */
export function parseDay(text: string | null | undefined): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})/.exec(text ?? "");
  return parts && monthDay(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]));
}

/** A task's due day, without what some servers append to it. */
export const dueDayOf = (todo: Pick<Todo, "due_date">) => todo.due_date?.slice(0, 10) || null;

export function isOverdue(todo: Pick<Todo, "due_date" | "completed">, today = toLocalDateText(new Date())) {
  const day = dueDayOf(todo);
  return day !== null && !todo.completed && day < today;
}

export function isDueTodayOrOverdue(
  todo: Pick<Todo, "due_date" | "completed" | "abandoned">,
  today = toLocalDateText(new Date()),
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
  if (start && due && toLocalDateText(start) !== toLocalDateText(due)) {
    const range = `${shortDay(start)}–${shortDay(due)}`;
    return todo.due_time ? `${range} ${todo.due_time}` : range;
  }
  return dueLabel(todo.due_date || todo.start_date, todo.due_time || todo.start_time, now);
}

export const comingSaturday = (now = new Date()) =>
  toLocalDateText(isSaturday(now) ? now : addDays(now, 6 - now.getDay()));

export const nextMonday = (now = new Date()) => toLocalDateText(mondayAfter(now));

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
