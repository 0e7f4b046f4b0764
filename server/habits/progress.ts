import { plusDays } from "common/days";
import { daysFrom, type HabitFields, isPlanned, isWeekly, weekStart } from "common/habits";

/** How often it was done on each day. A day that is missing counts as 0. */
export type Counts = Record<string, number>;

type Tracked = Pick<HabitFields, "frequency" | "target_count"> & { counts: Counts };

/** The days that count together with this one. */
export const periodOf = (habit: Tracked, day: string) =>
  isWeekly(habit) ? daysFrom(weekStart(day), 7) : [day];

export const totalOf = (habit: Tracked, day: string) =>
  periodOf(habit, day).reduce((total, each) => total + (habit.counts[each] ?? 0), 0);

/** Always from the records, by the present target. The day or week under way counts once met, and breaks nothing. */
export function streakOf(habit: Tracked, today: string): number {
  const step = isWeekly(habit) ? -7 : -1;
  let streak = 0;
  for (let day = today; ; day = plusDays(day, step)) {
    if (!isPlanned(habit, day)) continue;
    if (totalOf(habit, day) >= habit.target_count) streak += 1;
    else if (day !== today) return streak;
  }
}
