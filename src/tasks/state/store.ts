import { keptText } from "../quick-add/kept-text";
import { createBatchActions } from "./batch-actions";
import { createCalendarEvents } from "./calendar-events";
import { createCompletion } from "./completion";
import { initialState } from "./initial-state";
import { createLoading } from "./loading";
import { createOfflineQueue } from "./offline-queue";
import { createState, type PageServices } from "./page";
import { createSaving } from "./saving";
import { createSections } from "./sections";
import { createSelection } from "./selection";
import { createSidebarItems } from "./sidebar-items";
import { createSynchronisation } from "./synchronisation";
import { createTaskActions } from "./task-actions";
import { createTaskMoves } from "./task-moves";
import { createTrashActions } from "./trash";
import { createViewOptions } from "./view-options";

/**
 * The store of one mounted task page and one user. Components read it with `useTasks(selector)` and get the store
 * itself, which never changes, with `useTasksStore()`. Handlers read the latest state with `getState()`; what has no
 * operation of its own, such as open menus, view options, forms and drags, is set with `setState()`.
 */
export function createTasksStore(services: PageServices, address = new URLSearchParams()) {
  const view = address.get("view");
  const page = { ...services, ...createState(initialState(services, view)) };
  const queue = createOfflineQueue(page);
  const loading = createLoading(page, queue);
  const synchronisation = createSynchronisation(page, loading, queue);
  const saving = createSaving(page, loading, queue);
  const completion = createCompletion(page, loading, queue, saving);
  const selection = createSelection(page, queue);
  const options = createViewOptions(page, view);
  const events = createCalendarEvents(page);
  const typedTasks = keptText(services.userId);
  // Also once the page is left: a refused task comes back into the form then, too.
  page.subscribe(({ quickAddText }, before) => {
    if (quickAddText !== before.quickAddText) typedTasks.keep(quickAddText);
  });

  return {
    getState: page.getState,
    getInitialState: page.getInitialState,
    setState: page.setState,
    subscribe: page.subscribe,

    refreshTodoData: loading.refreshTodoData,
    /** The id that a task made without a network has by now. */
    currentId: queue.currentId,
    flushOfflineQueue: synchronisation.flushOfflineQueue,
    applyLocalChange: synchronisation.applyLocalChange,
    keepServerVersion: synchronisation.keepServerVersion,

    addTodo: saving.create,
    toggleTodoCompleted: completion.toggleTodoCompleted,
    ...createTaskActions(page, loading, queue, saving),
    ...createTaskMoves(page, loading, saving),
    ...createBatchActions(page, loading, saving),
    ...selection.actions,
    ...createSidebarItems(page, loading, selection.actions.selectList),
    ...createSections(page, loading),
    ...events,
    ...createTrashActions(page, loading),

    followAddress: selection.followAddress,
    takePreferences: options.takePreferences,
    takeSmartViews: options.takeSmartViews,
    /** Loads, sends and listens until the returned function is called. */
    start() {
      events.sendLeftEvents();
      const stops = [
        synchronisation.startSynchronisation(),
        loading.startLoading(),
        options.startKeepingOptions(),
        typedTasks.follow((quickAddText) => page.setState({ quickAddText })),
      ];
      return () => {
        for (const stop of stops) stop();
        completion.stopLingering();
      };
    },
  };
}

export type TasksStore = ReturnType<typeof createTasksStore>;
