/*
 * Turns a view's name and a date into the span of time to show. `CALENDAR_VIEWS` is the source of
 * both the type and the check of names. A view added there also needs its length in
 * `getViewRange`, or it shows a single day.
 */
import { addDays, endOfDay, endOfMonth, startOfDay, startOfMonth } from "date-fns";
import { mondayOf } from "../format/dates";

export const CALENDAR_VIEWS = [
  { value: "list", label: "列表", description: "按日期浏览" },
  { value: "month", label: "月", description: "整月安排" },
  { value: "week", label: "周", description: "一周计划" },
  { value: "five-day", label: "5天", description: "连续五天" },
  { value: "three-day", label: "三日", description: "聚焦三天" },
  { value: "day", label: "日", description: "当天详情" },
] as const;

export type CalendarView = (typeof CALENDAR_VIEWS)[number]["value"];

export const normaliseCalendarView = (view: string): CalendarView =>
  CALENDAR_VIEWS.find(({ value }) => value === view)?.value ?? "month";

export interface CalendarRange {
  start: Date;
  end: Date;
}

/** What a view shows around a date, from the first midnight to the last moment. */
export function getViewRange(date: Date, view: string): CalendarRange {
  if (view === "month" || view === "list") return { start: startOfMonth(date), end: endOfMonth(date) };
  // A week goes back to its Monday; the other views here begin on the date itself.
  const start = view === "week" ? mondayOf(date) : startOfDay(date);
  const days = { week: 7, "five-day": 5, "three-day": 3 }[view] ?? 1;
  // The start counts as a day: five days from 25 February 2024 end on the 29th.
  return { start, end: endOfDay(addDays(start, days - 1)) };
}
