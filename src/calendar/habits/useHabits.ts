import type { Habit, HabitFields } from "common/habits";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { useToday } from "@/core/calendar";
import { useToast } from "@/core/ui";

const loadHabits = async () => (await Promise.all([api.habits.list(false), api.habits.list(true)])).flat();

/** All habits, the paused ones too, and their changes: one at a time. */
export function useHabits() {
  const toast = useToast();
  const today = useToday();
  // The cache may hold the figures of yesterday.
  const { data, error, reload, patch } = useLoad(today, () => fresh(loadHabits), {
    failure: "习惯数据加载失败",
  });
  const { run, isBusy, busyWith } = useAction();
  const [status, setStatus] = useState("");
  const take = (habit: Habit) =>
    patch((all) =>
      [...all.filter(({ id }) => id !== habit.id), habit].sort((a, b) => a.sort_order - b.sort_order),
    );

  return {
    today,
    habits: data,
    error,
    reload,
    status,
    isBusy,
    /** The id of the habit that is being changed, or "delete". */
    busyWith,
    toggleHabitDay: (id: number, date?: string, count?: number) =>
      run(async () => {
        setStatus("");
        const { habit } = await api.habits.toggle(id, date, count);
        take(habit);
        setStatus(`${habit.name} · 记录已保存`);
      }, id),
    setHabitPaused: ({ id, archived }: Habit) =>
      run(async () => {
        take(await api.habits.update(id, { archived: !archived }));
        toast.success(archived ? "习惯已恢复" : "习惯已暂停，历史记录已保留");
      }, id),
    saveHabit: (fields: HabitFields, id?: number) =>
      run(async () => {
        take(await (id ? api.habits.update(id, fields) : api.habits.create(fields)));
        toast.success(id ? "习惯已更新" : "习惯已创建");
      }),
    deleteHabit: ({ id }: Habit) =>
      confirm("确定删除这个习惯吗？相关打卡记录也会被删除。") &&
      run(async () => {
        await api.habits.delete(id);
        patch((all) => all.filter((habit) => habit.id !== id));
        toast.success("习惯已删除");
      }, "delete"),
  };
}

export type Habits = ReturnType<typeof useHabits>;
