/*
 * Lays out the tasks page: sidebar, task column and detail pane, with menus, palette, trash and
 * reminders beside them. The page sets up the tasks store for the signed-in user, and the parts
 * below read from that store instead of being handed props. Rarely needed or heavy parts load
 * their code separately, and the detail pane decides for itself when to ask for its own.
 */
import { Suspense, useEffect, useState } from "react";
import { afterPaint } from "@/core/afterPaint";
import { useAuth } from "@/core/session";
import { later, PaneResizer, unasked, useComposeQueryAction, useIsMobile, usePaneWidth } from "@/core/ui";
import { EmptyPanel } from "./detail/panel/EmptyPanel";
import { TaskColumn } from "./list/TaskColumn";
import { TaskMenu } from "./menu/TaskMenu";
import { PageKeys } from "./palette/PageKeys";
import { Palette } from "./palette/Palette";
import { shownListView } from "./rules/lists";
import { TaskSidebar } from "./sidebar/TaskSidebar";
import { TasksProvider, useTasks, useTasksStore } from "./state/TasksProvider";
import { PageSubscriptions, SubscribedCalendar } from "./subscriptions/PageSubscriptions";
import { Trash } from "./trash/Trash";

const QuickAddSheet = later(() => import("./quick-add/QuickAddSheet"));
const Reminders = unasked(() => import("./reminders/Reminders"));
/**
 * The module exports the component by name, while the loader is given an object with a `default`.
 */
const DetailSide = later(async () => ({ default: (await import("./detail/DetailSide")).DetailSide }));

export default function TodosPage() {
  const { user } = useAuth();
  if (!user) return null;
  // The key ties the provider to one user: another id mounts a new one instead of reusing the last
  // user's state.
  return (
    <TasksProvider key={user.id} user={user}>
      <PageSubscriptions>
        <Frame />
      </PageSubscriptions>
    </TasksProvider>
  );
}

function Frame() {
  const { openQuickAdd } = useTasksStore();
  const isPhone = useIsMobile();
  const isSheetOpen = useTasks((state) => state.quickAddSheetOpen);
  useComposeQueryAction("todo", openQuickAdd);

  return (
    <div className="flex h-full">
      {isPhone && isSheetOpen && (
        <Suspense>
          <QuickAddSheet />
        </Suspense>
      )}
      <TaskSidebar />
      <SubscribedCalendar>
        <TaskColumn />
        <DetailPane />
      </SubscribedCalendar>
      <PageKeys />
      <TaskMenu />
      <Palette />
      <Trash />
      <Reminders />
    </div>
  );
}

function DetailPane() {
  const store = useTasksStore();
  const pane = usePaneWidth({
    prefKey: "todoDetailWidth",
    defaultWidth: 440,
    minWidth: 360,
    maxWidth: 520,
    direction: -1,
  });
  // The panel's code, with its editor, is asked for once the list is on screen, or when something is opened sooner.
  const [isWanted, setWanted] = useState(false);
  // A load that failed counts too, since anything but `loading` will do.
  const hasList = useTasks((state) => state.loadState !== "loading");
  const isOpen = useTasks((state) => state.selectedTodoId !== null || state.selectedEvent !== null);
  const isBesideRows = useTasks((state) => shownListView(state) === "list");
  // `isWanted` is never lowered again, so closing the panel does not bring the placeholder back at
  // the next opening.
  useEffect(() => (hasList || isOpen ? afterPaint(() => setWanted(true)) : undefined), [hasList, isOpen]);
  const todoId = useTasks((state) => state.selectedTodoId);
  // From a panel that closes, the focus goes back to where its task stands. One that shows another task keeps it.
  useEffect(() => {
    if (todoId === null) return;
    // Runs when the task changes or the pane goes, and reads the store afresh to tell which. Going
    // from task 5 to task 8 finds 8 selected and leaves the focus alone. The focus is on `body`
    // when the focused element was removed, so a focus the user has put elsewhere is not taken
    // away.
    return () => {
      const { selectedTodoId, selectedEvent } = store.getState();
      if (selectedTodoId === null && !selectedEvent && document.activeElement === document.body)
        document.querySelector<HTMLElement>(`[data-task-id="${todoId}"]`)?.focus({ preventScroll: true });
    };
  }, [store, todoId]);
  // Columns and days need the room more than an empty panel does, and so do rows in a window that is not wide.
  if (!isOpen && !isBesideRows) return null;
  // Serves both before the code is asked for and while it loads, at the width of the real panel,
  // so the columns don't jump.
  const empty = <EmptyPanel width={pane.width} isOpening={isOpen} />;
  // `contents` gives the wrapper no box of its own, so resizer and panel take part in the page's
  // flex row directly.
  return (
    <div className={isOpen ? "contents" : "contents max-xl:hidden"}>
      <PaneResizer label="调整任务详情宽度" pane={pane} breakpoint="lg" />
      <Suspense fallback={empty}>{isWanted ? <DetailSide width={pane.width} /> : empty}</Suspense>
    </div>
  );
}
