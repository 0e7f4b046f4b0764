/*
 * Names the shown days and moves the window by writing `timelineStart` to the store, where the
 * timeline reads it too. A step is a whole window, so no day is skipped or shown twice: from
 * 2025-03-10, which runs to 03-23, the next window starts on 03-24.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { Button } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { windowAfter, windowBefore, windowLabel } from "./timeline-days";

/** Which days are shown, and the way to others. `outside` counts the dated tasks that have no day among them. */
export function TimelineHeader({ outside }: { outside: number }) {
  const store = useTasksStore();
  const first = useTasks((state) => state.timelineStart);
  // The button for today is off when the window starts today. A window that has today further
  // along leaves it on, and a click then brings today to the first column.
  const today = useTasks((state) => state.today);
  const show = (timelineStart: string) => store.setState({ timelineStart });
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-1 gap-y-1 pt-1 pr-2 pb-2 max-md:px-2 max-md:py-0">
      <Button
        kind="quiet"
        size="sm"
        icon={<ChevronLeft size={14} className="-ml-1" />}
        onClick={() => show(windowBefore(first))}
      >
        前 14 天
      </Button>
      <Button kind="quiet" size="sm" disabled={first === today} onClick={() => show(today)}>
        今天
      </Button>
      <Button kind="quiet" size="sm" onClick={() => show(windowAfter(first))}>
        后 14 天
        <ChevronRight size={14} className="-mr-1" />
      </Button>
      <span className="mx-2 font-semibold text-sm tabular-nums">{windowLabel(first)}</span>
      {outside > 0 && <span className="ml-auto text-faint text-xs">另有 {outside} 项在当前区间外</span>}
    </header>
  );
}
