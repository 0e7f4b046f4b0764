import { plusDays, weekdayOf } from "./days";

export interface HabitDayLog {
  log_date: string;
  count: number;
}

/** "daily", "weekdays", "weekly", or "custom:1,3,5" with 0 for Sunday. */
export type HabitFrequency = string;

export const HABIT_LIMITS = { name: 100, description: 1000 };

export interface HabitFields {
  name: string;
  icon: string;
  color: string;
  frequency: HabitFrequency;
  /** For each planned day; of a weekly habit, from Monday to Sunday. */
  target_count: number;
  description: string | null;
}

export interface Habit extends HabitFields {
  id: number;
  revision: number;
  /** Paused. */
  archived: boolean;
  sort_order: number;
  /** Planned days in a row that met the target, or weeks. */
  streak: number;
  /** These two mean the week for a weekly habit. */
  completed_today: boolean;
  today_count: number;
  month_logs: HabitDayLog[];
}

export const isWeekly = ({ frequency }: Pick<Habit, "frequency">) => frequency === "weekly";

/** The weekdays on which it can be done, 0 for Sunday. Of a weekly habit each day is one. */
export function planDays(frequency: HabitFrequency): number[] {
  if (frequency === "weekdays") return [1, 2, 3, 4, 5];
  const all = [0, 1, 2, 3, 4, 5, 6];
  const chosen = /^custom:(.*)/.exec(frequency)?.[1]?.split(",");
  return chosen ? all.filter((weekday) => chosen.includes(String(weekday))) : all;
}

export const isPlanned = ({ frequency }: Pick<Habit, "frequency">, day: string) =>
  planDays(frequency).includes(weekdayOf(day));

export const daysFrom = (first: string, count: number) =>
  Array.from({ length: count }, (_, place) => plusDays(first, place));

/** The earliest day that can still take a record. */
export const windowStart = (today: string) => plusDays(today, -29);

export const lastThirtyDays = (today: string) => daysFrom(windowStart(today), 30);

export const weekStart = (day: string) => plusDays(day, -((weekdayOf(day) + 6) % 7));
