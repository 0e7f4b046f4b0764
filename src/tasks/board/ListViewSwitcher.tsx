/*
 * Lets the user switch an open list between list, kanban and timeline. The mode is read from the
 * tasks store and the choice is written back there, so this component keeps no state of its own.
 */
import { CalendarRange, Columns3, List } from "lucide-react";
import { Segmented } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const VIEWS = [
  { value: "list", label: "列表", icon: List },
  { value: "kanban", label: "看板", icon: Columns3 },
  { value: "timeline", label: "时间线", icon: CalendarRange },
] as const;

/** How an open list is shown. */
export function ListViewSwitcher({ className }: { className?: string }) {
  const store = useTasksStore();
  const isListOpen = useTasks((state) => state.selectedListId !== null);
  const current = useTasks((state) => state.listViewMode);
  // This stands below the hooks, because React needs them called in the same order on every
  // render.
  if (!isListOpen) return null;
  return (
    <Segmented
      label="清单视图"
      options={VIEWS}
      value={current}
      onChange={(listViewMode) => store.setState({ listViewMode })}
      className={className}
    />
  );
}
