import type { CalendarEvent } from "common/tasks";
import { formatClock, formatFullDay, formatMonthDay, formatMonthDayTime } from "@/core/format/dates";

/** The time of day, as a line of the day's list shows it. */
export const eventClock = (event: CalendarEvent) => (event.all_day ? "全天" : formatClock(event.start_time));

/** From when to when, with the days. */
export function eventSpan({ start_time, end_time, all_day }: CalendarEvent) {
  const start = `${formatFullDay(start_time)} ${all_day ? "全天" : formatClock(start_time)}`;
  return end_time ? `${start} – ${all_day ? formatMonthDay(end_time) : formatMonthDayTime(end_time)}` : start;
}
