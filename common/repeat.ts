import {
  addDays,
  addMonths,
  addYears,
  closestTo,
  differenceInCalendarDays,
  differenceInCalendarMonths,
  differenceInCalendarYears,
  format,
  getDaysInMonth,
  isSameDay,
  isWeekend,
  parseISO,
  setDate,
  startOfDay,
} from "date-fns";
import type { CalendarEvent, RepeatRule } from "./tasks";

export const REPEAT_NAMES: Record<RepeatRule, string> = {
  "": "不重复",
  daily: "每天",
  weekdays: "工作日",
  weekly: "每周",
  biweekly: "每两周",
  monthly: "每月",
  yearly: "每年",
};

/** How far one step of a rule goes. Months count from the first day of a series, so that the 31st comes back. */
const STEPS: Record<Exclude<RepeatRule, "">, { days: number } | { months: number }> = {
  daily: { days: 1 },
  weekdays: { days: 1 },
  weekly: { days: 7 },
  biweekly: { days: 14 },
  monthly: { months: 1 },
  yearly: { months: 12 },
};

const MOST_STEPS = 10_000;

const stepOf = (rule: string | null | undefined) =>
  rule && Object.hasOwn(STEPS, rule) ? STEPS[rule as keyof typeof STEPS] : undefined;

/**
 * The starts of a repeating series from `from` to `until`, both included, at the series' local time of day.
 * A weekdays series leaves out weekends, except for its own first day. Without a known rule there are none.
 */
export function repeatStarts(
  seriesStart: Date,
  rule: string | null | undefined,
  from: Date,
  until: Date,
): Date[] {
  const step = stepOf(rule);
  if (!step) return [];
  const passed =
    "days" in step
      ? differenceInCalendarDays(from, seriesStart) / step.days
      : step.months === 12
        ? differenceInCalendarYears(from, seriesStart)
        : differenceInCalendarMonths(from, seriesStart);
  const first = Math.max(0, Math.floor(passed) - 1);
  const starts: Date[] = [];
  for (let index = first; index < first + MOST_STEPS; index++) {
    const start =
      "days" in step ? addDays(seriesStart, index * step.days) : addMonths(seriesStart, index * step.months);
    // Also ends the walk when a date cannot be read.
    if (!(start <= until)) break;
    if (start < from || (rule === "weekdays" && index > 0 && isWeekend(start))) continue;
    starts.push(start);
  }
  return starts;
}

/**
 * The first start of a series after one of its occurrences has moved to `start`. Which one it was is not known: the
 * nearest, but of a series that is still to begin no later one than that day's, so that it does not begin earlier.
 */
export function seriesStartAfterMove(
  { start_time, repeat_rule }: Pick<CalendarEvent, "start_time" | "repeat_rule">,
  start: Date,
  now: Date,
): Date {
  const step = stepOf(repeat_rule);
  const [first, day] = [startOfDay(start_time), startOfDay(start)];
  const latest = new Date(start_time) > now ? day : addYears(day, 1);
  const moved = closestTo(day, repeatStarts(first, repeat_rule, addYears(day, -1), latest)) ?? first;
  // A series of the 31st keeps that when only the hour changes, on the 30th.
  if (!step || "days" in step || isSameDay(moved, start))
    return addDays(start, -differenceInCalendarDays(moved, first));
  let months = differenceInCalendarMonths(moved, first);
  // One that moves to the 31st begins in a month that has one.
  while (addMonths(start, -months).getDate() !== start.getDate()) months -= step.months;
  return addMonths(start, -months);
}

/** The end of an event that is put at another start. An all-day one keeps its days, however many hours they have. */
export function endAfterMove(
  { start_time, end_time, all_day }: Pick<CalendarEvent, "start_time" | "end_time" | "all_day">,
  start: Date,
) {
  if (!end_time) return undefined;
  return all_day
    ? addDays(end_time, differenceInCalendarDays(start, start_time))
    : new Date(+start + Date.parse(end_time) - Date.parse(start_time));
}

/**
 * The day after `day` ("yyyy-MM-dd") by one step of the rule, or null without a rule and after the year 9999.
 * `dayOfMonth` is the day on which the series began: 31 January, 28 February, 31 March.
 */
export function nextRepeatDay(
  day: string,
  rule: string | null | undefined,
  dayOfMonth = Number(day.slice(8, 10)),
): string | null {
  const step = stepOf(rule);
  const current = parseISO(day);
  if (!step || Number.isNaN(current.getTime())) return null;
  let next: Date;
  if ("months" in step) {
    const month = addMonths(current, step.months);
    next = setDate(month, Math.min(dayOfMonth, getDaysInMonth(month)));
  } else {
    next = addDays(current, step.days);
    while (rule === "weekdays" && isWeekend(next)) next = addDays(next, 1);
  }
  return next.getFullYear() > 9999 ? null : format(next, "yyyy-MM-dd");
}
