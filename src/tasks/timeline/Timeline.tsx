/*
 * Splits the store's active tasks into those with a day in the shown fortnight, those dated
 * outside it and those without a date. The first group goes to the rows and the last to the list
 * below, both as ids from which each entry looks up its own task, while the header gets the count
 * of the second. The first shown day lives in the store, so a change made by the header comes back
 * here and splits the tasks anew.
 */
import { toLocalDateText } from "common/days";
import { type CSSProperties, useEffect, useMemo, useRef } from "react";
import { formatWeekday } from "@/core/format/dates";
import { Paged } from "@/core/ui";
import { useOpenTaskInView } from "../list/useOpenTaskInView";

import { useTasks } from "../state/TasksProvider";
import { TimelineHeader } from "./TimelineHeader";
import { TimelineRow } from "./TimelineRow";
import { compareSpans, isInWindow, letterWidths, offsetOf, spanOf, windowDays } from "./timeline-days";
import { UndatedTasks } from "./UndatedTasks";
import "./Timeline.css";

/** The dated tasks of the open list as bars over a fortnight. */
export default function Timeline() {
  const active = useTasks((state) => state.active);
  const first = useTasks((state) => state.timelineStart);
  const today = useTasks((state) => state.today);
  const scroller = useScrollUnlessDragged();
  useOpenTaskInView(scroller);
  const { shown, longest, outside, undated } = useMemo(() => {
    const spans = active.map((todo) => ({ todo, span: spanOf(todo) }));
    // `flatMap` drops the tasks without a span and narrows the type in one step, which a plain
    // `filter` on the pair would not be sure to do.
    const dated = spans.flatMap(({ todo, span }) => (span ? [{ todo, span }] : []));
    const inWindow = dated.filter(({ span }) => isInWindow(span, first));
    // The sort works in place, but on the array that `filter` has just made, so the store's order
    // stays as it is. The leading 0 keeps `longest` from becoming -Infinity when the window holds
    // no task.
    return {
      shown: inWindow.sort((one, other) => compareSpans(one.span, other.span)).map(({ todo }) => todo.id),
      longest: Math.max(0, ...inWindow.map(({ todo }) => letterWidths(todo.title))),
      outside: dated.length - inWindow.length,
      undated: spans.flatMap(({ todo, span }) => (span ? [] : [todo.id])),
    };
  }, [active, first]);

  return (
    <section aria-label="时间线" className="flex h-full flex-col">
      <TimelineHeader outside={outside} />
      <div
        ref={scroller}
        data-scroller
        className="timeline overflow-auto border-line border-y"
        style={{ "--today": offsetOf(today, first), "--longest": longest } as CSSProperties}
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
          <div key={day.getTime()} data-today={toLocalDateText(day) === today || undefined}>
            <span>{formatWeekday(day)}</span>
            {day.getMonth() + 1}/{day.getDate()}
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * Its key in the timeline is the first day, so another window mounts the rows anew instead of
 * carrying over state from the days before.
 */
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
      // A touch that the browser is already scrolling with can't be cancelled. The bar is looked
      // up at each move because its mark comes and goes with the drag.
      if (event.cancelable && element?.querySelector(".timeline-bar[data-dragged]")) event.preventDefault();
    };
    // In a passive listener `preventDefault` would have no effect.
    element?.addEventListener("touchmove", keepStill, { passive: false });
    return () => element?.removeEventListener("touchmove", keepStill);
  }, []);
  return scroller;
}
