import { type ReactNode, useEffect, useRef } from "react";
import { unasked, useIsMobile } from "@/core/ui";
import { ListViewSwitcher } from "../board/ListViewSwitcher";
import { isListGone, shownListView } from "../rules/lists";
import { useTasks } from "../state/TasksProvider";
import { CompletedTasks } from "./CompletedTasks";
import { GoneList } from "./GoneList";
import { HeldScroll } from "./HeldScroll";
import { TaskHeader } from "./header/TaskHeader";
import { useLasting } from "./header/useLasting";
import { ListSurface } from "./ListSurface";
import { TaskToolbar } from "./toolbar/TaskToolbar";
import { scopeOf } from "./useRowsAtOnce";

const ReminderCards = unasked(() => import("../reminders/ReminderCards"));

/** The middle of the page: the tasks of the chosen view or list. */
export function TaskColumn() {
  const isPhone = useIsMobile();
  const scroller = useRef<HTMLDivElement>(null);
  const scope = useTasks(scopeOf);
  const isListOpen = useTasks((state) => state.selectedListId !== null);
  // The load that has just begun may bring a list that is new.
  const isGone = useLasting(useTasks(isListGone));
  const isSelecting = useTasks((state) => state.isSelecting);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another view begins at its top
  useEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [scope]);

  return (
    <Column>
      {isPhone ? !isGone && <ListViewSwitcher className="mx-3 my-2" /> : <TaskHeader takesTasks={!isGone} />}
      <div
        ref={scroller}
        data-scroller
        data-list-open={isListOpen || undefined}
        data-selecting={isSelecting || undefined}
        className="@container min-h-0 flex-1 overflow-y-auto pb-6 md:px-3"
      >
        <ReminderCards />
        {isGone ? <GoneList /> : <ListSurface />}
        <CompletedTasks />
        <HeldScroll />
      </div>
      <TaskToolbar />
    </Column>
  );
}

/** The page is printed as its list, or as the record that is open. What is in the column is not drawn again for that. */
function Column({ children }: { children: ReactNode }) {
  const isPrinted = useTasks(
    (state) => !state.selectedTodoId && !state.selectedEvent && shownListView(state) === "list",
  );
  return (
    <div data-printed={isPrinted || undefined} className="flex min-w-0 grow basis-80 flex-col">
      {children}
    </div>
  );
}
