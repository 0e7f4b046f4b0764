import { DAY_MS } from "common/days";
import { daysFrom, type HabitFields, isWeekly, planDays, weekStart } from "common/habits";

/** How often it was done on each day. A day that is missing counts as 0. */
export type Counts = Record<string, number>;

type Tracked = Pick<HabitFields, "frequency" | "target_count"> & { counts: Counts };

/** The days that count together with this one. */
export const periodOf = (habit: Tracked, day: string) =>
  isWeekly(habit) ? daysFrom(weekStart(day), 7) : [day];

export const totalOf = (habit: Tracked, day: string) =>
  periodOf(habit, day).reduce((total, each) => total + (habit.counts[each] ?? 0), 0);

/** Always from the records, by the present target. The day or week under way counts once met, and breaks nothing. */
export function streakOf({ frequency, target_count, counts }: Tracked, today: string): number {
  const planned = planDays(frequency);
  const length = isWeekly({ frequency }) ? 7 : 1;
  const latest = Date.parse(length === 7 ? weekStart(today) : today);
  let streak = 0;
  // Over numbers: years of records are gone through for each check-in.
  for (let start = latest; start > 0; start -= length * DAY_MS) {
    if (!planned.includes(new Date(start).getUTCDay())) continue;
    let total = 0;
    for (let day = 0; day < length; day++)
      total += counts[new Date(start + day * DAY_MS).toISOString().slice(0, 10)] ?? 0;
    if (total >= target_count) streak += 1;
    else if (start !== latest) break;
  }
  return streak;
}
