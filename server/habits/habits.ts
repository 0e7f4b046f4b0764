import { type Habit, type HabitFields, lastThirtyDays, windowStart } from "common/habits";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { usersDay } from "../core/users-clock";
import type { CheckIn } from "./bodies";
import { type Counts, periodOf, streakOf, totalOf } from "./progress";

interface StoredHabit extends Stored, HabitFields {
  archived: boolean;
  counts: Counts;
}
export const HABIT = defineKind<StoredHabit>("habit");

const DEFAULTS = { icon: "📚", color: "#4776e6", frequency: "daily", target_count: 1, description: null };

export function createHabits({ data, clock }: Backend) {
  const habits = data.collection(HABIT);
  const today = () => usersDay(clock);

  function find(user: number, id: number) {
    const habit = habits.get(user, id);
    if (!habit) throw notFound("习惯不存在或已被删除");
    return habit;
  }

  function show(habit: StoredHabit): Habit {
    const { counts, ...fields } = habit;
    const day = today();
    const today_count = totalOf(habit, day);
    return {
      ...fields,
      // Ids only rise, so a new habit stands last.
      sort_order: habit.id,
      streak: streakOf(habit, day),
      completed_today: today_count >= habit.target_count,
      today_count,
      month_logs: lastThirtyDays(day).flatMap((log_date) =>
        counts[log_date] ? { log_date, count: counts[log_date] } : [],
      ),
    };
  }

  function expectOpen(habit: StoredHabit, day: string) {
    if (habit.archived) throw new Refusal(400, "暂停期间不可打卡");
    if (day > today() || day < windowStart(today())) throw new Refusal(400, "只能记录最近 30 天");
  }

  /** Gives the day the count, or else one more. */
  function record(user: number, habit: StoredHabit, day: string, count = (habit.counts[day] ?? 0) + 1) {
    expectOpen(habit, day);
    return show(habits.update(user, habit.id, { counts: { ...habit.counts, [day]: count } }));
  }

  return {
    habits,
    today,
    find,
    show,
    expectOpen,
    record,
    list: (user: number, archived: boolean) =>
      habits
        .list(user)
        .filter((habit) => habit.archived === archived)
        .map(show),
    create: (user: number, fields: Pick<HabitFields, "name"> & Partial<HabitFields>) =>
      show(habits.insert(user, { ...DEFAULTS, ...fields, archived: false, counts: {} })),
    change: (user: number, id: number, patch: Partial<HabitFields & { archived: boolean }>) =>
      show(habits.update(user, find(user, id).id, patch)),
    remove: (user: number, id: number) => habits.remove(user, find(user, id).id),
    /**
     * Without a count: one more, or, where the period's target is met, one less on its latest day. `shown` is what the
     * pressed button stood for: the day's count or, without a count, whether the target was met.
     */
    toggle(user: number, id: number, { date = today(), count, shown }: CheckIn) {
      const habit = find(user, id);
      const isMet = totalOf(habit, date) >= habit.target_count;
      const known = count === undefined ? isMet : (habit.counts[date] ?? 0);
      // A press whose answer was lost finds the count that it wants.
      if (shown !== undefined && shown !== known && count !== known)
        throw new Refusal(409, "记录刚有变化，页面已更新，请看过再按", { current: show(habit) });
      if (count !== undefined || !isMet) return record(user, habit, date, count);
      const latest = periodOf(habit, date).findLast((day) => habit.counts[day]) ?? date;
      return record(user, habit, latest, (habit.counts[latest] ?? 1) - 1);
    },
  };
}
