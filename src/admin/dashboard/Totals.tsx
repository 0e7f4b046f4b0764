/*
 * Shows the platform's counts as a grid of tiles, one for each entry of the table below.
 */
import type { AdminStats } from "common/admin";
import { BookOpen, CalendarDays, ListTodo, Repeat, StickyNote, Timer, UserPlus, Users } from "lucide-react";

/**
 * `as const` keeps each key a literal type, so a key that `AdminStats` lacks fails to compile at
 * `stats[key]`.
 */
const TOTALS = [
  { key: "total_users", label: "总用户数", icon: Users },
  { key: "total_todos", label: "总待办数", icon: ListTodo },
  { key: "total_notes", label: "总笔记数", icon: StickyNote },
  { key: "total_journals", label: "总日记数", icon: BookOpen },
  { key: "total_events", label: "总日程数", icon: CalendarDays },
  { key: "total_habits", label: "总习惯数", icon: Repeat },
  { key: "total_pomodoro", label: "专注记录数", icon: Timer },
  { key: "today_new_users", label: "今日新增用户", icon: UserPlus },
] as const;

/**
 * The lines between tiles are the grid's background showing through gaps of one pixel, so an
 * unfilled last row would show as a block of that colour. A missing count reads 0.
 */
export const Totals = ({ stats }: { stats: AdminStats }) => (
  <dl className="grid grid-cols-2 gap-px overflow-hidden rounded-lg border border-line bg-line lg:grid-cols-4">
    {TOTALS.map(({ key, label, icon: Icon }) => (
      <div key={key} className="bg-page px-4 py-3">
        <dt className="flex items-center gap-1.5 text-muted text-sm">
          <Icon size={14} strokeWidth={1.75} className="shrink-0" />
          {label}
        </dt>
        <dd className="font-semibold text-2xl tabular-nums">{(stats[key] ?? 0).toLocaleString()}</dd>
      </div>
    ))}
  </dl>
);
