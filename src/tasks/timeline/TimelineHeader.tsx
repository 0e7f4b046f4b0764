import { ChevronLeft, ChevronRight } from "lucide-react";
import { Button } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { windowAfter, windowBefore, windowDays } from "./timeline-days";

const monthAndDay = (day: Date | undefined) => day && `${day.getMonth() + 1}月${day.getDate()}日`;

/** Which days are shown, and the way to others. `outside` counts the dated tasks that have no day among them. */
export function TimelineHeader({ outside }: { outside: number }) {
  const store = useTasksStore();
  const first = useTasks((state) => state.timelineStart);
  const today = useTasks((state) => state.today);
  const days = windowDays(first);
  const show = (timelineStart: string) => store.setState({ timelineStart });
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-1 gap-y-1 px-1 pb-2 max-md:px-2">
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
      <span className="mx-2 font-medium text-sm tabular-nums">
        {monthAndDay(days[0])} – {monthAndDay(days.at(-1))}
      </span>
      {outside > 0 && <span className="ml-auto text-faint text-xs">另有 {outside} 项在当前区间外</span>}
    </header>
  );
}
