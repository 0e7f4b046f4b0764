import { type ReactNode, Suspense } from "react";
import { classes, LoadingState, later } from "@/core/ui";
import { shownListView } from "../rules/lists";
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
  const listView = useTasks(shownListView);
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

const HEIGHTS = {
  none: "-mb-4 h-[calc(100%+1rem)]",
  folded: "h-[calc(100%-1rem)] max-md:h-[calc(100%-1.5rem)]",
  open: "h-3/5",
};

/** For what scrolls by itself. It leaves room for the completed tasks, or for their heading, to be seen below it. */
function WholeHeight({ children }: { children: ReactNode }) {
  const completed = useTasks((state) =>
    state.completed.length === 0 ? "none" : state.completedExpanded ? "open" : "folded",
  );
  return (
    <div className={classes("min-h-72", HEIGHTS[completed])}>
      <Suspense fallback={<LoadingState />}>{children}</Suspense>
    </div>
  );
}
