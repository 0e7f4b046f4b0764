/*
 * Drives one tasks store through 600 random changes and compares what it has derived after each
 * with a fresh store that gets the accumulated state in one go. `shown` carries that accumulated
 * state, and `derived` brings both stores into a comparable form. A shortcut that leaves a stale
 * row, count or group behind thus fails at the step where it happens.
 */
import type { Todo } from "common/tasks";
import { expect, test, vi } from "vitest";
import { dice, sampleList, sampleTodo } from "../testing";
import type { TasksChange } from "./state";
import { createTasksStore } from "./store";

const createTasks = () =>
  createTasksStore({
    userId: 1,
    preferences: { getPref: (_, fallback) => fallback ?? "", setPrefs: () => {} },
    toast: { success: vi.fn(), error: vi.fn(), info: vi.fn(), toast: vi.fn() },
    isSignedIn: () => true,
    navigate: () => {},
  });

function derived(store: ReturnType<typeof createTasks>) {
  const { todos, todosById, subtasks, openCounts, viewCounts, active, completed, groups } = store.getState();
  return {
    active,
    completed,
    groups,
    subtasks,
    openCounts: new Map([...openCounts].filter(([, count]) => count > 0)),
    viewCounts: new Map([...viewCounts].filter(([, count]) => count > 0)),
    todos: todos.map(({ id }) => todosById.get(id)),
  };
}

/**
 * No date, then the day before, the day itself, the day after and fifteen days after the fake
 * clock's 5 March.
 */
const DAYS = [null, "2025-03-04", "2025-03-05", "2025-03-06", "2025-03-20"];

test("the list after many small changes is the one that the same tasks give at once", () => {
  vi.useFakeTimers({ now: new Date(2025, 2, 5, 10) });
  const roll = dice(7);
  const pick = <Item>(items: readonly Item[]) => items[roll(items.length)] as Item;
  const instant = () => new Date(2025, 2, 5, 10, roll(50)).toISOString();
  const lists = [sampleList({ id: 1, name: "收集箱" }), sampleList({ id: 2 }), sampleList({ id: 3 })];
  const todos = Array.from({ length: 30 }, (_, index) =>
    sampleTodo({ id: index + 1, sort_order: index, due_date: pick(DAYS), list_id: pick([null, 1, 2, 3]) }),
  );
  // The nine patches are built, with their rolls, before one is picked.
  const patch = (): Partial<Todo> =>
    pick([
      { completed: true, completed_at: instant() },
      { completed: false, completed_at: null },
      { updated_at: instant(), revision: roll(9) },
      { due_date: pick(DAYS) },
      { title: pick(["写周报", "交报告", "买菜"]) },
      { tags: pick([null, "工作", "家"]) },
      { sort_order: roll(40), pinned: roll(4) === 0 },
      { list_id: pick([null, 1, 2, 3]), parent_id: pick([null, null, 1]) },
      { abandoned: roll(2) === 0 },
    ]);

  const shown = { smartView: "all", lists, todos } as TasksChange;
  const store = createTasks();
  store.setState(shown);
  for (let step = 0; step < 600; step++) {
    const { todos: before } = store.getState();
    const id = 1 + roll(before.length);
    // A false condition spreads nothing, so a step can change several keys at once or none.
    const change: TasksChange = {
      ...(roll(3) > 0 && { todos: before.map((todo) => (todo.id === id ? { ...todo, ...patch() } : todo)) }),
      ...(roll(3) === 0 && { completingIds: new Set(pick([[], [id], [id, 1 + roll(30)]])) }),
      ...(roll(12) === 0 && { sortBy: pick(["order", "due", "modified", "title"] as const) }),
      ...(roll(20) === 0 && { smartView: pick(["all", "today", "week", "completed"] as const) }),
      ...(roll(20) === 0 && { groupBy: pick(["default", "time", "list", "tag"] as const) }),
    };
    store.setState(change);
    // Adds the raw change and not the settled state, so the fresh store has to derive everything
    // itself.
    Object.assign(shown, change);

    const afresh = createTasks();
    afresh.setState(shown);
    // `step` stands on both sides so that a failure names the step.
    expect({ step, ...derived(store) }).toEqual({ step, ...derived(afresh) });
  }
  vi.useRealTimers();
});
