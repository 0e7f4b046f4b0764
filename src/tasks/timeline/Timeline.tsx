import { type CSSProperties, useEffect, useMemo, useRef } from "react";
import { formatWeekday } from "@/core/format/dates";
import { Paged } from "@/core/ui";
import { formatDay } from "../rules/dates";
import { useTasks } from "../state/TasksProvider";
import { TimelineHeader } from "./TimelineHeader";
import { TimelineRow } from "./TimelineRow";
import { isInWindow, offsetOf, spanOf, windowDays } from "./timeline-days";
import { UndatedTasks } from "./UndatedTasks";
import "./Timeline.css";

/** The dated tasks of the open list as bars over a fortnight. */
export default function Timeline() {
  const active = useTasks((state) => state.active);
  const first = useTasks((state) => state.timelineStart);
  const today = useTasks((state) => state.today);
  const scroller = useScrollUnlessDragged();
  const { shown, outside, undated } = useMemo(() => {
    const spans = active.map((todo) => ({ id: todo.id, span: spanOf(todo) }));
    const dated = spans.flatMap(({ id, span }) => (span ? [{ id, isShown: isInWindow(span, first) }] : []));
    return {
      shown: dated.flatMap(({ id, isShown }) => (isShown ? [id] : [])),
      outside: dated.filter(({ isShown }) => !isShown).length,
      undated: spans.flatMap(({ id, span }) => (span ? [] : [id])),
    };
  }, [active, first]);

  return (
    <section aria-label="时间线" className="flex h-full flex-col">
      <TimelineHeader outside={outside} />
      <div
        ref={scroller}
        data-scroller
        className="timeline min-h-24 overflow-auto border-line border-y"
        style={{ "--today": offsetOf(today, first) } as CSSProperties}
      >
        <Days first={first} today={today} />
        <Rows key={first} todoIds={shown} first={first} />
      </div>
      <UndatedTasks todoIds={undated} />
    </section>
  );
}

function Days({ first, today }: { first: string; today: string }) {
  return (
    <div className="timeline-head">
      <div>任务</div>
      <div>
        {windowDays(first).map((day) => (
          <div key={day.getTime()} data-today={formatDay(day) === today || undefined}>
            <span>{formatWeekday(day)}</span>
            {day.getMonth() + 1}/{day.getDate()}
          </div>
        ))}
      </div>
    </div>
  );
}

const Rows = ({ todoIds, first }: { todoIds: number[]; first: string }) =>
  todoIds.length === 0 ? (
    <p className="sticky left-0 py-10 text-center text-muted">当前 14 天没有已排期任务</p>
  ) : (
    <Paged items={todoIds}>
      {(shown) => shown.map((id) => <TimelineRow key={id} todoId={id} first={first} />)}
    </Paged>
  );

/** A finger scrolls the days, but not while it holds a bar. */
function useScrollUnlessDragged() {
  const scroller = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = scroller.current;
    const keepStill = (event: TouchEvent) => {
      if (event.cancelable && element?.querySelector(".timeline-bar[data-dragged]")) event.preventDefault();
    };
    element?.addEventListener("touchmove", keepStill, { passive: false });
    return () => element?.removeEventListener("touchmove", keepStill);
  }, []);
  return scroller;
}
