import { addDays, addMonths, endOfDay, isSameMonth } from "date-fns";
import { type CalendarRange, type CalendarView, getViewRange } from "@/core/calendar";
import { formatDate, formatFullDay, formatMonthDay, mondayOf } from "@/core/format/dates";

const DAYS_PER_STEP = { week: 7, "five-day": 5, "three-day": 3, day: 1 };

export const stepped = (date: Date, view: CalendarView, step: number) =>
  view === "month" || view === "list" ? addMonths(date, step) : addDays(date, step * DAYS_PER_STEP[view]);

/** The days that a view draws: a month fills its first and its last week. */
export function windowOf(date: Date, view: CalendarView): CalendarRange {
  const { start, end } = getViewRange(date, view);
  return view === "month"
    ? { start: mondayOf(start), end: endOfDay(addDays(mondayOf(end), 6)) }
    : { start, end };
}

export function periodTitle(date: Date, view: CalendarView) {
  if (view === "month") return formatDate(date, "yyyy年 M月");
  if (view === "day" || view === "list") return formatDate(date, "yyyy年M月d日 EEEE");
  const { start, end } = getViewRange(date, view);
  return `${formatFullDay(start)} - ${view === "week" && isSameMonth(start, end) ? formatDate(end, "d日") : formatMonthDay(end)}`;
}
