import { plusDays } from "common/days";
import { type Habit, isPlanned, isWeekly, planDays, windowStart } from "common/habits";
import { WEEKDAY_LABELS } from "@/core/calendar/time-grid";
import { formatDate } from "@/core/format/dates";

export const HABIT_FREQUENCIES = [
  { value: "daily", label: "每天" },
  { value: "weekdays", label: "工作日" },
  { value: "weekly", label: "每周" },
  { value: "custom", label: "自选周几" },
];

export const HABIT_WEEKDAYS = WEEKDAY_LABELS.map((label, place) => ({ weekday: (place + 1) % 7, label }));

export function frequencyLabel(frequency: string) {
  if (!frequency.startsWith("custom:"))
    return HABIT_FREQUENCIES.find(({ value }) => value === frequency)?.label ?? frequency;
  const chosen = HABIT_WEEKDAYS.filter(({ weekday }) => planDays(frequency).includes(weekday));
  return `每周${chosen.map(({ label }) => label).join("、")}`;
}

export const formatDay = (day: string, pattern = "M月d日") => formatDate(new Date(`${day}T12:00`), pattern);
export const formatDays = (first: string, last: string) =>
  `${formatDay(first, "M.d")} — ${formatDay(last, "M.d")}`;

export const streakUnit = (habit: Habit) => (isWeekly(habit) ? "周" : "天");

export const countOn = (habit: Habit, day: string) =>
  habit.month_logs.find(({ log_date }) => log_date === day)?.count ?? 0;

export const takesRecords = (habit: Habit, day: string, today: string) =>
  !habit.archived && day <= today && day >= windowStart(today) && isPlanned(habit, day);

export function actionsSince(habits: Habit[], first: string) {
  const logs = habits
    .flatMap((habit) => habit.month_logs)
    .filter(({ log_date, count }) => count > 0 && log_date >= first);
  return {
    actions: logs.reduce((total, { count }) => total + count, 0),
    days: new Set(logs.map(({ log_date }) => log_date)).size,
  };
}

export function overviewOf(habits: Habit[], today: string) {
  const tally = (some: Habit[]) => ({
    all: some.length,
    done: some.filter((habit) => habit.completed_today).length,
  });
  return {
    planned: tally(habits.filter((habit) => !isWeekly(habit) && isPlanned(habit, today))),
    weekly: tally(habits.filter(isWeekly)),
    recent: actionsSince(habits, plusDays(today, -6)),
  };
}
