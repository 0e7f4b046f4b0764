import { minutesOf } from "common/days";
import { addDays } from "date-fns";
import { type CalendarItem, spanOf } from "./items";

export const DAY_MINUTES = 1440;

export const minutesOnClock = (moment: Date) => moment.getHours() * 60 + moment.getMinutes();

/** Minutes on the day's clock, however many hours that day has. None for what stands in the all-day row. */
export function getTimedMinutes(item: CalendarItem, day: Date) {
  if (item.allDay || !item.time) return undefined;
  if (item.type === "event") {
    const { start, end } = spanOf(item.raw);
    return {
      start: start <= +day ? 0 : minutesOnClock(new Date(start)),
      end: end >= +addDays(day, 1) ? DAY_MINUTES : minutesOnClock(new Date(end)),
    };
  }
  const start = minutesOf(item.time);
  return {
    start,
    end: Math.min(Math.max(item.endTime ? minutesOf(item.endTime) : start + 30, start + 15), DAY_MINUTES),
  };
}

export interface TimedPlacement {
  item: CalendarItem;
  start: number;
  end: number;
  column: number;
  /** Of all that overlap with it, also through others. */
  columns: number;
}

export function layoutTimedItems(items: CalendarItem[], day: Date): TimedPlacement[] {
  const placements = items
    .flatMap((item) => {
      const minutes = getTimedMinutes(item, day);
      return minutes ? [{ item, ...minutes, column: 0, columns: 1 }] : [];
    })
    .sort((a, b) => a.start - b.start || b.end - a.end);
  let cluster: TimedPlacement[] = [];
  let columnEnds: number[] = [];
  for (const placement of placements) {
    if (columnEnds.every((end) => end <= placement.start)) [cluster, columnEnds] = [[], []];
    const free = columnEnds.findIndex((end) => end <= placement.start);
    placement.column = free < 0 ? columnEnds.length : free;
    columnEnds[placement.column] = placement.end;
    cluster.push(placement);
    for (const member of cluster) member.columns = columnEnds.length;
  }
  return placements;
}
