/*
 * Renders one habit as a row: its name and streak, a check-in button for today, and a cell for
 * each day of the week. Both `CheckIn` and `DayCell` record through the page's `toggleHabitDay`,
 * but a cell names the day and the new count, while the button passes only the id. Nothing is kept
 * here; what shows follows from the habit and the page's busy state.
 */
import { type Habit, isPlanned, isWeekly } from "common/habits";
import { Check, Flame, Plus } from "lucide-react";
import type { CSSProperties } from "react";
import { Button, classes, Spinner } from "@/core/ui";
import { HabitBadge } from "./pieces";
import { countOn, formatDay, frequencyLabel, streakUnit, takesRecords } from "./rules";
import type { Habits } from "./useHabits";

interface RowProps {
  habit: Habit;
  page: Habits;
}

/**
 * One press moves the count by one: up until the day is done, then down. With a daily target of 2,
 * presses lead from 0 to 1, to 2 and back to 1.
 */
function DayCell({ habit, page: { today, isBusy, toggleHabitDay }, day }: RowProps & { day: string }) {
  const count = countOn(habit, day);
  // For a weekly habit the target covers the whole week, so a single record is enough to fill a
  // day. Otherwise the day needs the full target: 2 of 3 is not yet done.
  const isDone = count >= (isWeekly(habit) ? 1 : habit.target_count);
  // A locked day is truly disabled, unlike a busy one, since no press on it could count.
  const isLocked = !takesRecords(habit, day, today);
  const press = isDone ? "撤回一次" : "记录一次";
  // Three stages: filled when done, a ring when begun, plain when empty. The habit's colour comes
  // from the `--habit` property, which `HabitRow` sets on the section around the cells.
  const look = isDone
    ? "bg-[color-mix(in_oklab,var(--habit)_82%,black)] text-white [print-color-adjust:exact]"
    : count > 0
      ? "inset-ring-(--habit) inset-ring-2"
      : "bg-hover text-faint";
  // A tick stands in for the number only when both the count and the target are 1; otherwise the
  // count is shown. A count of 0 becomes a dot on a planned day and a dash on any other.
  return (
    <div className="flex flex-col gap-1 text-center text-xs">
      <span className={day === today ? "font-semibold text-accent" : "text-faint"}>
        {formatDay(day, "EEEEE")}
      </span>
      <button
        type="button"
        aria-label={`${habit.name} ${formatDay(day)} ${count}次，${isLocked ? "不可打卡" : press}`}
        title={`${formatDay(day)} · ${count}次${isLocked ? "" : `，点击${press}`}`}
        disabled={isLocked}
        // Not disabled while a change runs, which would take the focus away after every press.
        aria-disabled={isBusy}
        className={classes(
          "flex h-8 items-center justify-center rounded-md font-medium tabular-nums transition-colors enabled:hover:brightness-95 disabled:opacity-45 max-md:h-11",
          look,
        )}
        onClick={() => toggleHabitDay(habit.id, day, isDone ? count - 1 : count + 1)}
      >
        {count === 1 && habit.target_count === 1 ? (
          <Check size={14} />
        ) : (
          count || (isPlanned(habit, day) ? "·" : "—")
        )}
      </button>
    </div>
  );
}

function CheckIn({ habit, page }: RowProps) {
  // Completion is read from the habit rather than worked out from the counts. It decides the mark,
  // the wording and whether a press is described as recording or withdrawing.
  const { id, name, completed_today: isComplete } = habit;
  // On a day outside the plan the button is disabled and says so, whatever has been recorded.
  const isRestDay = !isPlanned(habit, page.today);
  const mark = isComplete ? <Check size={14} className="text-success" /> : <Plus size={14} />;
  const withdrawal = isWeekly(habit) ? "本周已达标，点击撤回最近一次" : "撤回最近一次记录";
  // `detail` is the number of clicks in quick succession, and 0 for the keyboard. A second click
  // is held back only once the habit is complete, so with a target of 3 quick clicks can still add
  // up. The spinner compares `busyWith` with this id, so only the row being changed shows it,
  // though all rows are marked busy.
  return (
    <>
      <Button
        kind={isComplete || isRestDay ? "plain" : "primary"}
        className="w-22 print:hidden"
        aria-label={`${name}：${isComplete ? "撤回完成" : "记一次"}`}
        title={isComplete ? withdrawal : "记录一次行动"}
        // Not `busy`, which would take the focus away.
        icon={page.busyWith === id ? <Spinner size={14} /> : mark}
        disabled={isRestDay}
        aria-disabled={page.isBusy}
        // The second half of a double click would take back what the first one completed.
        onClick={({ detail }) => (detail < 2 || !isComplete) && page.toggleHabitDay(id)}
      >
        {isRestDay ? "休息日" : isComplete ? "已完成" : "打卡"}
      </Button>
      <span className="text-faint text-xs tabular-nums">
        {isWeekly(habit) ? "本周" : "今日"} {habit.today_count}/{habit.target_count}
      </span>
    </>
  );
}

/**
 * `week` supplies the days for a grid of seven columns, one cell per date. A paused habit gets a
 * button to resume it in place of the check-in. On narrow screens the cells drop below and span
 * both columns; on wide ones `order-last` moves the button behind them.
 */
export function HabitRow({ habit, page, week, onOpen }: RowProps & { week: string[]; onOpen(): void }) {
  const { name, streak } = habit;
  return (
    <section
      aria-label={name}
      style={{ "--habit": habit.color } as CSSProperties}
      className="grid break-inside-avoid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-6 gap-y-2 border-line border-t py-3 lg:grid-cols-[minmax(0,1fr)_17rem_auto]"
    >
      <button
        type="button"
        aria-label={`查看 ${name} 的记录`}
        className="group flex items-center gap-3 rounded-md text-left"
        onClick={onOpen}
      >
        <HabitBadge icon={habit.icon} color={habit.color} />
        <span className="min-w-0">
          <span
            className={classes(
              "block truncate font-medium text-lg group-hover:text-accent",
              habit.completed_today && "text-muted",
            )}
          >
            {name}
          </span>
          <span className="flex flex-wrap items-center gap-x-2 text-faint text-xs">
            {frequencyLabel(habit.frequency)} · 目标 {habit.target_count} 次
            {streak > 0 && (
              <span className="flex items-center gap-0.5 text-warning">
                <Flame size={12} />
                连续 {streak}
                {streakUnit(habit)}
              </span>
            )}
          </span>
        </span>
      </button>
      <div className="flex flex-col items-center gap-1 lg:order-last">
        {habit.archived ? (
          <Button
            size="sm"
            className="print:hidden"
            disabled={page.isBusy}
            onClick={() => page.setHabitPaused(habit)}
          >
            恢复
          </Button>
        ) : (
          <CheckIn habit={habit} page={page} />
        )}
      </div>
      <fieldset aria-label={`${name}本周记录`} className="grid grid-cols-7 gap-1 max-lg:col-span-2 lg:gap-2">
        {week.map((day) => (
          <DayCell key={day} habit={habit} page={page} day={day} />
        ))}
      </fieldset>
    </section>
  );
}
