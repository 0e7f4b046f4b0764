import type { CalendarEvent } from "common/tasks";

/** An outside calendar whose events the server brings in; they can be read but not changed. */
export interface CalendarSubscription {
  source: string;
  name: string;
  /** Earliest first. */
  events: CalendarEvent[];
}

export const calendarSourceName = (source: string) => (source === "feishu" ? "飞书" : source);

/** One subscription for each source, in the order in which the sources first appear. */
export function groupCalendarSubscriptions(
  events: readonly CalendarEvent[],
  keepFeishuGroup = false,
): CalendarSubscription[] {
  const bySource = new Map<string, CalendarEvent[]>(keepFeishuGroup ? [["feishu", []]] : []);
  for (const event of events) {
    if (!event.external_source) continue;
    const known = bySource.get(event.external_source);
    if (known) known.push(event);
    else bySource.set(event.external_source, [event]);
  }
  return [...bySource].map(([source, found]) => ({
    source,
    name: calendarSourceName(source),
    events: found.sort((one, other) => Date.parse(one.start_time) - Date.parse(other.start_time)),
  }));
}
