import { useDeferredValue, useMemo } from "react";
import { parseDay } from "../rules/dates";
import { countSmartViews, smartViewContext, smartViewRows } from "../rules/smart-views";
import { useTasks } from "./TasksProvider";

/** The smart views that the sidebar lists, with their counts. */
export function useSmartViewRows() {
  // Counting thousands of tasks can wait until the tick that changed one of them is drawn.
  const todos = useDeferredValue(useTasks((state) => state.todos));
  const lists = useTasks((state) => state.lists);
  const today = useTasks((state) => state.today);
  const visibility = useTasks((state) => state.smartViewVisibility);
  const order = useTasks((state) => state.smartViewOrder);
  const completed = useTasks((state) => state.completed.length);
  const counts = useMemo(
    () => countSmartViews(todos, smartViewContext(lists, undefined, parseDay(today) ?? undefined)),
    [todos, lists, today],
  );
  return smartViewRows(counts, { visibility, order, completed });
}
