/*
 * Turns pointer events on a bar into a preview and, on release, into at most one update of the
 * task. A finger must first rest in place, other pointers drag at once. The listeners sit on the
 * window, since the pointer may leave the bar, and one abort signal removes them together.
 * `giveUp` holds what ends the present stage, be it the wait or the drag, for when the bar
 * unmounts.
 */
import type { Todo } from "common/tasks";
import { type PointerEvent as BarPointerEvent, useEffect, useRef, useState } from "react";
import { useTasksStore } from "../state/TasksProvider";
import { type DragMode, datesOf, draggedSpan, type Span, TIMELINE_DAYS } from "./timeline-days";

/** A finger that moves earlier scrolls. */
const HOLD_MS = 300;
const HOLD_SLOP = 8;

/** Runs once a finger has rested on its place. Gives a function that gives the wait up. */
function afterHolding({ clientX, clientY }: BarPointerEvent, act: () => void) {
  const wait = new AbortController();
  const { signal } = wait;
  const timer = setTimeout(() => {
    // The listeners of the wait go before `act` adds those of the drag.
    wait.abort();
    act();
  }, HOLD_MS);
  signal.addEventListener("abort", () => clearTimeout(timer));
  const giveUp = () => wait.abort();
  const follow = (event: PointerEvent) => {
    if (Math.hypot(event.clientX - clientX, event.clientY - clientY) > HOLD_SLOP) giveUp();
  };
  window.addEventListener("pointermove", follow, { signal });
  window.addEventListener("pointerup", giveUp, { signal });
  window.addEventListener("pointercancel", giveUp, { signal });
  return giveUp;
}

/** Moves or stretches a task's bar by whole days. The task changes when the bar is let go. */
export function useBarDrag(todo: Todo, span: Span) {
  const store = useTasksStore();
  const [preview, setPreview] = useState<Span | null>(null);
  const hasMoved = useRef(false);
  const giveUp = useRef(() => {});
  // The ref is read at unmount; handing over its present value would keep the empty function from
  // the first draw.
  useEffect(() => () => giveUp.current(), []);

  function drag(startX: number, dayWidth: number, mode: DragMode) {
    const listening = new AbortController();
    const { signal } = listening;
    let days = 0;
    // Set before any movement, so that a held bar is marked as dragged at once.
    setPreview(span);

    function end() {
      listening.abort();
      setPreview(null);
      // The click that follows is the end of the drag.
      setTimeout(() => {
        hasMoved.current = false;
      });
    }
    function follow({ clientX }: PointerEvent) {
      // The bar jumps at half a day: with days 40 pixels wide, 15 pixels round to 0 days and 25 to
      // 1. Counting from the start keeps rounding errors from adding up.
      const next = Math.round((clientX - startX) / dayWidth);
      if (next === days) return;
      days = next;
      hasMoved.current = days !== 0;
      setPreview(draggedSpan(span, mode, days));
    }
    function release(event: PointerEvent) {
      // The pointer may be let go at a place that no move has reported.
      follow(event);
      end();
      const moved = draggedSpan(span, mode, days);
      // Days may have been counted without an effect, as when the end of a one-day bar is pulled
      // to the left. The task is then left alone.
      if (moved.from !== span.from || moved.to !== span.to)
        store.updateTodo(todo.id, datesOf(todo, moved, mode));
    }
    function cancelWithEscape(event: KeyboardEvent) {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end();
    }
    window.addEventListener("pointermove", follow, { signal });
    window.addEventListener("pointerup", release, { signal });
    window.addEventListener("pointercancel", end, { signal });
    window.addEventListener("keydown", cancelWithEscape, { signal, capture: true });
    giveUp.current = () => listening.abort();
  }

  return {
    preview,
    /** True for the click with which a drag ended. */
    isDragEnd: () => hasMoved.current,
    onPointerDown(event: BarPointerEvent, mode: DragMode) {
      const days = event.currentTarget.closest(".timeline-days");
      if (!days || event.button !== 0 || todo.access_role === "viewer") return;
      event.stopPropagation();
      // The drag counts from where the pointer went down, even after a wait. `days` was looked up
      // earlier because `currentTarget` is gone once the event has been handled.
      const begin = () => drag(event.clientX, days.clientWidth / TIMELINE_DAYS, mode);
      hasMoved.current = false;
      if (event.pointerType === "touch") giveUp.current = afterHolding(event, begin);
      else begin();
    },
  };
}
