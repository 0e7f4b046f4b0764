import type { CalendarEvent } from "common/tasks";
import { format } from "date-fns";

/** The time of day, as a line of the day's list shows it. */
export const eventClock = (event: CalendarEvent) =>
  event.all_day ? "全天" : format(event.start_time, "HH:mm");

/** From when to when, with the days. */
export function eventSpan({ start_time, end_time, all_day }: CalendarEvent) {
  const start = format(start_time, all_day ? "yyyy年M月d日 全天" : "yyyy年M月d日 HH:mm");
  return end_time ? `${start} – ${format(end_time, all_day ? "M月d日" : "M月d日 HH:mm")}` : start;
}
