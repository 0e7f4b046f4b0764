import { type CalendarItem, spanOf } from "./items";

const QUARTER_MS = 900_000;
const SHORTEST_SLOT = 30;

const toMinutes = (milliseconds: number) => Math.round(milliseconds / 60_000);

/** What is left of a day between 08:00 and 20:00, and how much of that is taken. */
export function computeDayInsight(day: Date, items: CalendarItem[], now: Date) {
  const [opens, closes] = [new Date(day).setHours(8, 0, 0, 0), new Date(day).setHours(20, 0, 0, 0)];
  const from = Math.min(Math.max(opens, Math.ceil(+now / QUARTER_MS) * QUARTER_MS), closes);
  const intervals = items
    .flatMap((item) => (item.type === "event" && !item.allDay ? spanOf(item.raw) : []))
    .map(({ start, end }) => ({ start: Math.max(start, from), end: Math.min(end, closes) }))
    .filter(({ start, end }) => end > start)
    .sort((a, b) => a.start - b.start);

  const gaps: { start: number; end: number; minutes: number }[] = [];
  let [cursor, conflicts, busy] = [from, 0, 0];
  for (const { start, end } of [...intervals, { start: closes, end: closes }]) {
    if (start < cursor) conflicts += 1;
    else gaps.push({ start: cursor, end: start, minutes: toMinutes(start - cursor) });
    busy += Math.max(0, end - Math.max(start, cursor));
    cursor = Math.max(cursor, end);
  }
  return {
    conflicts,
    busyMinutes: toMinutes(busy),
    freeMinutes: toMinutes(closes - from - busy),
    freeSlots: gaps
      .filter(({ minutes }) => minutes >= SHORTEST_SLOT)
      .sort((a, b) => b.minutes - a.minutes)
      .slice(0, 3),
  };
}
