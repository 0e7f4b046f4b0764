import type { Habit, HabitDayLog, HabitFields } from "common/habits";
import { type Change, get, type Id, post, put, remove, underKey } from "./calls";

export const habits = {
  list: (archived = false) => get<Habit[]>(`/habits?archived=${archived}`),
  create: (habit: Partial<HabitFields>, key?: string) => post<Habit>("/habits", habit, underKey(key)),
  update: (id: Id, patch: Change<HabitFields & Pick<Habit, "archived">>) =>
    put<Habit>(`/habits/${id}`, patch),
  delete: (id: Id) => remove(`/habits/${id}`),
  /**
   * Without a date today is meant, without a count one more or none. Refused where the record is no longer as `shown`:
   * the day's count or, without a count, whether the target was met.
   */
  toggle: (id: Id, date?: string, count?: number, shown?: number | boolean, key?: string) =>
    post<{ habit: Habit }>(`/habits/${id}/toggle`, { date, count, shown }, underKey(key)),
  logs: (id: Id, days = 90) => get<HabitDayLog[]>(`/habits/${id}/logs?days=${days}`),
};
