import { plusDays } from "common/days";
import { daysFrom, type Habit, weekStart, windowStart } from "common/habits";
import { CalendarDays, ChevronLeft, ChevronRight, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Button, FailedState, IconButton, Paged } from "@/core/ui";
import { HabitRow } from "./HabitRow";
import { formatDays } from "./rules";
import type { Habits } from "./useHabits";

interface TrackerProps {
  page: Habits;
  shown: Habit[];
  /** Stands in place of no habits. */
  empty: ReactNode;
  onOpen(habit: Habit): void;
  onAdd(): void;
}

export function HabitTracker({ page, shown, empty, onOpen, onAdd }: TrackerProps) {
  const [offset, setOffset] = useState(0);
  const monday = plusDays(weekStart(page.today), 7 * offset);
  const week = daysFrom(monday, 7);

  function body() {
    if (page.error)
      return (
        <FailedState title="暂时无法加载" message={page.error} retryLabel="重新加载" onRetry={page.reload} />
      );
    if (page.isLoading)
      return (
        <div role="status">
          <span className="sr-only">加载习惯</span>
          {[1, 2, 3, 4].map((row) => (
            <div key={row} className="mt-2 h-16 animate-pulse rounded-lg bg-panel" />
          ))}
        </div>
      );
    if (shown.length === 0) return empty;
    return (
      <>
        <Paged items={shown}>
          {(habits) =>
            habits.map((habit) => (
              <HabitRow key={habit.id} habit={habit} page={page} week={week} onOpen={() => onOpen(habit)} />
            ))
          }
        </Paged>
        <Button kind="quiet" className="w-full print:hidden" icon={<Plus size={14} />} onClick={onAdd}>
          添加习惯
        </Button>
      </>
    );
  }

  return (
    <section aria-label="习惯与最近记录">
      <div className="flex items-center gap-2 whitespace-nowrap pb-1 text-muted text-sm">
        <CalendarDays size={14} className="shrink-0" />
        {offset === 0 ? "本周记录" : "历史记录"}
        <span className="mr-auto text-faint tabular-nums">{formatDays(monday, plusDays(monday, 6))}</span>
        <div className="flex items-center print:hidden">
          {offset < 0 && (
            <Button kind="quiet" size="sm" onClick={() => setOffset(0)}>
              回到本周
            </Button>
          )}
          <IconButton
            label="上一周"
            disabled={monday <= windowStart(page.today)}
            onClick={() => setOffset(offset - 1)}
          >
            <ChevronLeft size={16} />
          </IconButton>
          <IconButton label="下一周" disabled={offset === 0} onClick={() => setOffset(offset + 1)}>
            <ChevronRight size={16} />
          </IconButton>
        </div>
      </div>
      {body()}
    </section>
  );
}
