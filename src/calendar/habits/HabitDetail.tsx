/*
 * Shows one habit in a drawer: its description, streak, thirty-day figures, a calendar for
 * correcting past days, and the actions to edit, pause or delete it. `HabitDetail` works out the
 * figures and hands the habit and the page to `RecentDays`, which keeps the selected day as its
 * only state. Counts are read from the habit on each render, and changes go through the page's
 * methods, so a new number shows once a changed habit is passed in.
 */
import { daysBetween, toLocalDateText } from "common/days";
import { type Habit, isWeekly, lastThirtyDays, weekStart, windowStart } from "common/habits";
import { Minus, Plus, X } from "lucide-react";
import { useState } from "react";
import { useNewDay } from "@/core/calendar/useToday";
import { Button, classes, Drawer, IconButton } from "@/core/ui";
import { Figure, HabitBadge } from "./pieces";
import {
  actionsSince,
  countOn,
  formatDay,
  formatDays,
  frequencyLabel,
  HABIT_WEEKDAYS,
  streakUnit,
  takesRecords,
} from "./rules";
import type { Habits } from "./useHabits";

/**
 * Pressing a day only selects it; the two buttons below the calendar change its count. This
 * differs from the cells in a habit's row, where the press itself records.
 */
function RecentDays({ habit, page: { today, isBusy, toggleHabitDay } }: { habit: Habit; page: Habits }) {
  const [selected, setSelected] = useState(today);
  // When the day turns, the selection moves along only if it stood on the day that ended. A day
  // picked by hand stays selected.
  useNewDay((before) => selected === before && setSelected(toLocalDateText(new Date())));
  // The same start serves the date range in the heading and the offset of the calendar's first
  // cell.
  const first = windowStart(today);
  const count = countOn(habit, selected);
  // Decides whether the selected day can be changed. A closed day can still be selected and read,
  // and the text under its date gives the reason: the habit is paused, or it is a rest day.
  const isOpen = takesRecords(habit, selected, today);
  // Builds the props for both buttons. At a count of 0, `step(-1)` would reach -1 and is disabled,
  // while `step(1)` stays open. A running change is only announced through `aria-disabled`,
  // because `disabled` would take the focus away between presses.
  const step = (by: number) => ({
    disabled: !isOpen || count + by < 0,
    "aria-disabled": isBusy,
    // Sends the resulting count, not the difference: at 2, the minus button asks for 1.
    onClick: () => toggleHabitDay(habit.id, selected, count + by),
  });
  return (
    <section className="flex flex-col gap-3">
      <h3 className="flex items-center justify-between font-medium">
        最近 30 天<span className="font-normal text-faint text-sm">{formatDays(first, today)}</span>
      </h3>
      <fieldset aria-label="30天记录日历" className="grid grid-cols-7 gap-1 text-center text-xs">
        {HABIT_WEEKDAYS.map(({ label }) => (
          <span key={label} className="text-faint">
            {label}
          </span>
        ))}
        {lastThirtyDays(today).map((day) => {
          const times = countOn(habit, day);
          // Only the first day is given a column; the others flow on after it. With weeks running
          // from Monday, a window that opens on a Wednesday lies 2 days after its week start and
          // begins in column 3, under the right weekday label.
          return (
            <button
              key={day}
              type="button"
              aria-label={`${formatDay(day)}，${times}次`}
              aria-pressed={day === selected}
              style={day === first ? { gridColumnStart: daysBetween(weekStart(day), day) + 1 } : undefined}
              className={classes(
                "h-11 rounded-md tabular-nums transition-colors aria-pressed:inset-ring-2 aria-pressed:inset-ring-accent",
                times > 0 ? "bg-accent-soft text-accent" : "text-muted hover:bg-hover",
              )}
              onClick={() => setSelected(day)}
            >
              <span className="block text-sm">{formatDay(day, "d")}</span>
              {times > 0 ? `${times}次` : "·"}
            </button>
          );
        })}
      </fieldset>
      <div className="flex items-center gap-2 rounded-lg bg-panel px-3 py-2">
        <div className="mr-auto">
          <p className="font-medium">{formatDay(selected, "M 月 d 日")}</p>
          <p className="text-faint text-xs">
            {isOpen ? "调整当天记录" : habit.archived ? "暂停期间不可打卡" : "休息日"}
          </p>
        </div>
        <IconButton label="减少所选日期一次记录" {...step(-1)}>
          <Minus size={16} />
        </IconButton>
        <output className="min-w-6 text-center font-semibold text-lg tabular-nums">{count}</output>
        <IconButton label="增加所选日期一次记录" {...step(1)}>
          <Plus size={16} />
        </IconButton>
      </div>
      <p className="text-faint text-xs">
        {isWeekly(habit)
          ? "每周目标按周一至周日累计次数，连续记录按达标周计算。"
          : "每日与自选频率只计算计划日，休息日不打断连续记录。"}
      </p>
    </section>
  );
}

/**
 * Permanent deletion is offered only for an archived habit, so an active one has to be paused
 * first. The pause button serves both directions and passes the habit as it is now. Any running
 * change disables all the action buttons, but only a deletion shows as busy on the delete button.
 */
export function HabitDetail({
  habit,
  page,
  onEdit,
  onClose,
}: {
  habit: Habit;
  page: Habits;
  onEdit(): void;
  onClose(): void;
}) {
  // Takes a list of habits, so the single one is wrapped. It counts from the same day on which the
  // calendar below starts, which keeps the figures and the cells comparable.
  const { actions, days } = actionsSince([habit], windowStart(page.today));
  return (
    <Drawer side="right" aria-label={`${habit.name}的记录`} className="w-full md:w-104" onClose={onClose}>
      <header className="flex h-12 shrink-0 items-center justify-between border-line border-b pr-2 pl-5 font-semibold text-lg max-md:h-[54px]">
        习惯详情
        <IconButton label="关闭详情" onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto p-5">
        <div className="flex items-center gap-3">
          <span className="rounded-lg border-b-2" style={{ borderColor: habit.color }}>
            <HabitBadge icon={habit.icon} color={habit.color} />
          </span>
          <div className="wrap-anywhere min-w-0">
            <h2 className="font-semibold text-xl">{habit.name}</h2>
            <p className="text-faint text-sm">
              {frequencyLabel(habit.frequency)} · {habit.target_count} 次{habit.archived && " · 已暂停"}
            </p>
          </div>
        </div>
        {habit.description && (
          <p className="wrap-anywhere whitespace-pre-wrap text-muted">{habit.description}</p>
        )}
        <div className="flex gap-4 border-line border-y py-3">
          <Figure value={habit.streak} unit={streakUnit(habit)} caption="连续达标" />
          <Figure value={actions} unit="次" caption="30 天行动" />
          <Figure value={days} unit="天" caption="有记录的日子" />
        </div>
        <RecentDays habit={habit} page={page} />
        <div className="grid grid-cols-2 gap-2">
          <Button disabled={page.isBusy} onClick={onEdit}>
            编辑习惯
          </Button>
          <Button disabled={page.isBusy} onClick={() => page.setHabitPaused(habit)}>
            {habit.archived ? "恢复习惯" : "暂停习惯"}
          </Button>
          {habit.archived && (
            <Button
              kind="danger"
              className="col-span-2"
              busy={page.busyWith === "delete"}
              disabled={page.isBusy}
              onClick={() => page.deleteHabit(habit)}
            >
              永久删除习惯和记录
            </Button>
          )}
        </div>
      </div>
    </Drawer>
  );
}
