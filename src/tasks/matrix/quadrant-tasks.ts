/*
 * Defines the four quadrants and decides which tasks belong in them, where each goes and how its
 * due date reads. A key joins importance and urgency in that order, and sorting, moving and
 * marking the current quadrant all rely on this form.
 */
import type { QuadrantKey, Todo } from "common/tasks";
import { CalendarCheck, Flame, Forward, Hourglass, type LucideIcon } from "lucide-react";
import { formatComingDay } from "@/core/format/dates";
import { parseDay } from "../rules/dates";
import { QUADRANT_STYLES } from "../rules/quadrants";

export interface MatrixQuadrant {
  key: QuadrantKey;
  title: string;
  subtitle: string;
  color: string;
  icon: LucideIcon;
}

const quadrant = (key: QuadrantKey, subtitle: string, icon: LucideIcon): MatrixQuadrant => ({
  key,
  title: QUADRANT_STYLES[key].label,
  subtitle,
  color: QUADRANT_STYLES[key].color,
  icon,
});

/**
 * Panels and menu items are drawn in this order.
 */
export const MATRIX_QUADRANTS = [
  quadrant("high-high", "立即做", Flame),
  quadrant("high-low", "计划做", CalendarCheck),
  quadrant("low-high", "委派做", Forward),
  quadrant("low-low", "稍后做", Hourglass),
];

export interface QuadrantTasks {
  open: Todo[];
  completed: Todo[];
}

/** Top-level tasks that someone means to do. */
export const belongsInMatrix = (todo: Todo) => !todo.parent_id && !todo.deleted_at && !todo.abandoned;

export function sortIntoQuadrants(todos: Todo[]): Record<QuadrantKey, QuadrantTasks> {
  // A function, so that each quadrant gets arrays of its own; one shared object would mix all
  // tasks.
  const empty = (): QuadrantTasks => ({ open: [], completed: [] });
  const quadrants = { "high-high": empty(), "high-low": empty(), "low-high": empty(), "low-low": empty() };
  // A completed task of low importance and high urgency goes to "low-high" under `completed`.
  // Tasks keep their order, and one whose pair has no quadrant is left out.
  for (const todo of todos)
    quadrants[`${todo.importance}-${todo.urgency}`]?.[todo.completed ? "completed" : "open"].push(todo);
  return quadrants;
}

/** The due day and time on a card. */
export function cardDate({ due_date, due_time }: Pick<Todo, "due_date" | "due_time">, now = new Date()) {
  const day = parseDay(due_date);
  // A time without a readable day shows nothing.
  if (!day) return "";
  const label = formatComingDay(day, now, ["今天", "明天"]);
  return due_time ? `${label} ${due_time}` : label;
}
