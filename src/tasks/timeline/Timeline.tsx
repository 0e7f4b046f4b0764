import { type CSSProperties, useEffect, useMemo, useRef, useState } from "react";
import { MoreRows } from "../list/MoreRows";
import { formatDay } from "../rules/dates";
import { TODO_PAGE_SIZE } from "../rules/options";
import { useTasks } from "../state/TasksProvider";
import { TimelineHeader } from "./TimelineHeader";
import { TimelineRow } from "./TimelineRow";
import { barPlace, offsetOf, spanOf, windowDays } from "./timeline-days";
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
    const dated = spans.flatMap(({ id, span }) =>
      span ? [{ id, isShown: barPlace(span, first) !== null }] : [],
    );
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
        data-task-scroller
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
            <span>周{"日一二三四五六"[day.getDay()]}</span>
            {day.getMonth() + 1}/{day.getDate()}
          </div>
        ))}
      </div>
    </div>
  );
}

function Rows({ todoIds, first }: { todoIds: number[]; first: string }) {
  const [limit, setLimit] = useState(TODO_PAGE_SIZE);
  if (todoIds.length === 0) return <p className="py-10 text-center text-muted">当前 14 天没有已排期任务</p>;
  return (
    <>
      {todoIds.slice(0, limit).map((id) => (
        <TimelineRow key={id} todoId={id} first={first} />
      ))}
      {limit < todoIds.length && (
        <MoreRows
          label="继续加载"
          shown={limit}
          total={todoIds.length}
          onMore={() => setLimit(limit + TODO_PAGE_SIZE)}
        />
      )}
    </>
  );
}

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
