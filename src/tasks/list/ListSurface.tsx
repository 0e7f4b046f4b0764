import { LoadingState } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";
import { Agenda } from "./Agenda";
import { agendaGrouping } from "./agenda-view";
import { GroupedTasks } from "./GroupedTasks";
import { NoTasks } from "./NoTasks";

/** The open tasks of the view, in the form that fits it. */
export function ListSurface() {
  const isAgenda = useTasks((state) => agendaGrouping(state) !== null);
  const isLoading = useTasks((state) => state.loadState === "loading");
  const isEmpty = useTasks((state) => state.active.length + state.completed.length === 0);
  return (
    <>
      <Agenda />
      {isAgenda ? null : isLoading ? (
        <LoadingState label="正在载入任务…" />
      ) : isEmpty ? (
        <NoTasks />
      ) : (
        <GroupedTasks />
      )}
    </>
  );
}
