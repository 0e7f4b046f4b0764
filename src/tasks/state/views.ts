import { smartViewRows } from "../rules/smart-views";
import { useTasks } from "./TasksProvider";

/** The smart views that the sidebar lists, with their counts. */
export function useSmartViewRows() {
  const counts = useTasks((state) => state.viewCounts);
  const visibility = useTasks((state) => state.smartViewVisibility);
  const order = useTasks((state) => state.smartViewOrder);
  const completed = useTasks((state) => state.completed.length);
  return smartViewRows(counts, { visibility, order, completed });
}
