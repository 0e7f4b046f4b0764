import { toLocalDateText } from "common/days";
import { addDays, startOfMonth } from "date-fns";
import { mondayOf } from "@/core/format/dates";
import { comingSaturday, nextMonday, parseDay } from "../../rules/dates";
import type { TodoDetailForm } from "../draft/todo-form";

export type Schedule = Pick<
  TodoDetailForm,
  "start_date" | "start_time" | "due_date" | "due_time" | "reminder"
>;

const earlier = (day: string, limit: string) => (day > limit ? limit : day);

/** Plans the task for a day anew. Without one nothing stays of the plan. */
export const planFor = ({ start_date }: Schedule, day: string, time = ""): Partial<Schedule> =>
  day
    ? { start_date: earlier(start_date, day), start_time: "", due_date: day, due_time: time }
    : { start_date: "", start_time: "", due_date: "", due_time: "", reminder: "" };

/** Moves the end and keeps the times. The start never lies behind it. */
export const moveDue = ({ start_date, due_time }: Schedule, day: string): Partial<Schedule> => ({
  start_date: earlier(start_date, day),
  due_date: day,
  due_time: due_time === "00:00" ? "" : due_time,
});

/** Moves the start, and takes an end that would lie before it along. */
export const moveStart = ({ due_date }: Schedule, day: string): Partial<Schedule> => ({
  start_date: day,
  due_date: due_date && day > due_date ? day : due_date,
});

/** Two picked days make a range; the next one begins a new range. */
export function pickRangeDay({ start_date, due_date }: Schedule, day: string): Partial<Schedule> {
  if (!start_date || (due_date && due_date !== start_date)) return { start_date: day, due_date: day };
  return { due_date: day < start_date ? start_date : day };
}

/** Six weeks from the Monday on or before the first of the month. */
export function monthDays(month: Date): Date[] {
  const first = mondayOf(startOfMonth(month));
  return Array.from({ length: 42 }, (_, index) => addDays(first, index));
}

/** The month that a calendar opens on. */
export const monthOf = (day: string, now = new Date()) => startOfMonth(parseDay(day) ?? now);

export function nearDays(now = new Date()) {
  return {
    today: toLocalDateText(now),
    tomorrow: toLocalDateText(addDays(now, 1)),
    weekend: comingSaturday(now),
    monday: nextMonday(now),
  };
}
