import { type ReactNode, Suspense } from "react";
import { LoadingState, later } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";
import { Agenda } from "./Agenda";
import { agendaGrouping } from "./agenda-view";
import { GroupedTasks } from "./GroupedTasks";
import { NoTasks } from "./NoTasks";

const Board = later(() => import("../board/Board"));
const Timeline = later(() => import("../timeline/Timeline"));

/** The open tasks of the view, in the form that fits it. */
export function ListSurface() {
  const isAgenda = useTasks((state) => agendaGrouping(state) !== null);
  const isLoading = useTasks((state) => state.loadState === "loading");
  const listView = useTasks((state) => (state.selectedListId === null ? "list" : state.listViewMode));
  const isEmpty = useTasks((state) => state.active.length + state.completed.length === 0);
  return (
    <>
      <Agenda />
      {isAgenda ? null : isLoading ? (
        <LoadingState label="正在载入任务…" />
      ) : listView !== "list" ? (
        <WholeHeight>{listView === "kanban" ? <Board /> : <Timeline />}</WholeHeight>
      ) : isEmpty ? (
        <NoTasks />
      ) : (
        <GroupedTasks />
      )}
    </>
  );
}

/** For what scrolls by itself. The heading of the completed tasks stays in sight below it. */
function WholeHeight({ children }: { children: ReactNode }) {
  const hasCompleted = useTasks((state) => state.completed.length > 0);
  return (
    <div className={hasCompleted ? "h-[calc(100%-3rem)] min-h-96" : "h-full min-h-96"}>
      <Suspense fallback={<LoadingState />}>{children}</Suspense>
    </div>
  );
}
