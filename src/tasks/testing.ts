/*
 * Builds tasks, lists and calendar events from fixed defaults, so that a test names just the
 * fields its case turns on, and supplies a repeatable source of numbers. The passed fields are
 * spread last and win over the defaults.
 */
import { type CalendarEvent, EVENT_DEFAULTS, type Todo, type TodoList } from "common/tasks";
import { makePendingTodo } from "./rules/pending-todo";

/** Records for tests, each with the fields that matter to the case. */
export const sampleTodo = (fields: Partial<Todo>): Todo => ({
  ...makePendingTodo(1, { priority: "none" }, "2025-03-01T08:00:00.000Z"),
  title: "写周报",
  pending_sync: false,
  ...fields,
});

export const sampleList = (fields: Partial<TodoList>): TodoList => ({
  id: 1,
  name: "工作",
  color: "#3b82f6",
  folder_id: null,
  sort_order: 0,
  access_role: "owner",
  owner_name: "",
  shared: false,
  total_todos: 0,
  completed_todos: 0,
  ...fields,
});

export const sampleEvent = (fields: Partial<CalendarEvent>): CalendarEvent => ({
  ...EVENT_DEFAULTS,
  id: 1,
  revision: 1,
  title: "产品评审",
  start_time: "2025-03-05T02:00:00.000Z",
  created_at: "2025-03-01T08:00:00.000Z",
  updated_at: "2025-03-01T08:00:00.000Z",
  ...fields,
});

/** The same row of numbers each time. */
export function dice(seed: number) {
  // A seed of 0 would give 0 for ever. With seed 1 and 6 sides the first result is 48271 % 6 = 1.
  let last = seed;
  return (sides: number) => {
    last = (last * 48271) % 2147483647;
    return last % sides;
  };
}
