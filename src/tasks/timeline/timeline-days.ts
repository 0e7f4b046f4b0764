import { toLocalDateText } from "common/days";
import type { Todo } from "common/tasks";
import { addDays, differenceInCalendarDays } from "date-fns";
import { formatMonthDay } from "@/core/format/dates";
import { parseDay } from "../rules/dates";

export const TIMELINE_DAYS = 14;

/** The first and the last day of a task, "yyyy-MM-dd". */
export interface Span {
  from: string;
  to: string;
}

export type DragMode = "move" | "start" | "end";

const dateOf = (day: string) => parseDay(day) ?? new Date(Number.NaN);
const dayAt = (day: string, offset: number) => toLocalDateText(addDays(dateOf(day), offset));

export const monthAndDay = (day: string) => formatMonthDay(dateOf(day));

/** How many days a day lies after the first one. */
export const offsetOf = (day: string, first: string) => differenceInCalendarDays(dateOf(day), dateOf(first));

export const windowDays = (first: string) =>
  Array.from({ length: TIMELINE_DAYS }, (_, offset) => addDays(dateOf(first), offset));

export const windowLabel = (first: string) =>
  `${monthAndDay(first)} – ${monthAndDay(dayAt(first, TIMELINE_DAYS - 1))}`;

export const windowBefore = (first: string) => dayAt(first, -TIMELINE_DAYS);
export const windowAfter = (first: string) => dayAt(first, TIMELINE_DAYS);

/** Null for a task without any date. */
export function spanOf(todo: Pick<Todo, "start_date" | "due_date">): Span | null {
  const days = [todo.start_date, todo.due_date].flatMap((text) => {
    const day = parseDay(text);
    return day ? [toLocalDateText(day)] : [];
  });
  const [from, to = from] = days.sort();
  return from && to ? { from, to } : null;
}

export const isInWindow = ({ from, to }: Span, first: string) =>
  offsetOf(to, first) >= 0 && offsetOf(from, first) < TIMELINE_DAYS;

/** By the first day, then by the last. */
export const compareSpans = (one: Span, other: Span) =>
  one.from.localeCompare(other.from) || one.to.localeCompare(other.to);

/** About how wide a title is, in the widths of a Chinese character. */
export const letterWidths = (title: string) =>
  [...title].reduce((sum, letter) => sum + (letter < "\u2e80" ? 0.6 : 1), 0);

/** Where a bar stands among the days of the window. One that is dragged out of it stays in sight at the edge. */
export function barPlace({ from, to }: Span, first: string) {
  const start = offsetOf(from, first);
  const end = offsetOf(to, first);
  const within = (offset: number) => Math.min(Math.max(offset, 0), TIMELINE_DAYS - 1);
  return {
    column: within(start),
    days: within(end) - within(start) + 1,
    beginsBefore: start < 0,
    endsAfter: end >= TIMELINE_DAYS,
  };
}

/** A span moved or stretched by whole days. It never gets shorter than one. */
export function draggedSpan({ from, to }: Span, mode: DragMode, days: number): Span {
  const moved = { from: dayAt(from, days), to: dayAt(to, days) };
  if (mode === "move") return moved;
  return mode === "start"
    ? { from: moved.from < to ? moved.from : to, to }
    : { from, to: moved.to > from ? moved.to : from };
}

/** The dates that a dragged bar gives its task. Moving does not give it a date that it did not have. */
export function datesOf(
  todo: Pick<Todo, "start_date" | "due_date">,
  { from, to }: Span,
  mode: DragMode,
): Pick<Todo, "start_date" | "due_date"> {
  if (mode !== "move") return { start_date: from, due_date: to };
  return { start_date: todo.start_date ? from : null, due_date: todo.due_date ? to : null };
}
