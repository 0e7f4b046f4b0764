import type { Todo } from "common/tasks";
import { MoreRows } from "@/core/ui";
import { TODO_PAGE_SIZE } from "../rules/options";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { agendaGrouping, agendaView } from "./agenda-view";
import { FirstTask } from "./FirstTask";
import { TaskRow } from "./TaskRow";
import { TodoDateAgenda } from "./TodoDateAgenda";
import { useRowsAtOnce } from "./useRowsAtOnce";

const NO_TODOS: Todo[] = [];
/**
 * Stands outside the component to keep its identity between renders.
 */
const renderTodo = ({ id }: Todo, key: string) => <TaskRow key={key} todoId={id} />;

/** The calendar events of the current days, together with their tasks or above a list of them. */
export function Agenda() {
  const store = useTasksStore();
  const view = useTasks(agendaView);
  // Null means events only: the agenda then gets NO_TODOS and a limit of 0, and MoreRows stays
  // away.
  const grouping = useTasks(agendaGrouping);
  const events = useTasks((state) => state.calendarEvents);
  const selectedEvent = useTasks((state) => state.selectedEvent);
  const active = useTasks((state) => state.active);
  const limit = useTasks((state) => state.todoLimit);
  // Caps the rows of one render. With a limit of 100 and 40 at once, 40 are drawn and MoreRows is
  // held back until the cap has passed the limit.
  const atOnce = useRowsAtOnce();
  const hasCompleted = useTasks((state) => state.completed.length > 0);
  const loading = useTasks((state) => state.eventsLoading || state.loadState === "loading");
  const error = useTasks((state) => state.eventsError);
  const sortBy = useTasks((state) => state.sortBy);
  const sortDirection = useTasks((state) => state.sortDirection);
  const secondarySortBy = useTasks((state) => state.secondarySortBy);
  const secondarySortDirection = useTasks((state) => state.secondarySortDirection);
  // At midnight the same records fall into other days.
  useTasks((state) => state.today);
  // Must stay below the hooks, which have to run in the same order on every render.
  if (!view) return null;

  return (
    <>
      <TodoDateAgenda
        key={view}
        todos={grouping ? active : NO_TODOS}
        todoLimit={grouping ? Math.min(limit, atOnce) : 0}
        events={events}
        view={view}
        grouping={grouping ?? "default"}
        query=""
        sortBy={sortBy}
        sortDirection={sortDirection}
        secondarySortBy={secondarySortBy}
        secondarySortDirection={secondarySortDirection}
        renderTodo={renderTodo}
        selectedEvent={selectedEvent}
        onSelectEvent={store.openEvent}
        loading={loading}
        error={error}
        onRetry={store.refreshTodoData}
        hideEmpty={!grouping || hasCompleted}
      >
        <FirstTask />
      </TodoDateAgenda>
      {grouping && limit < active.length && limit < atOnce && (
        <MoreRows
          label="继续加载待办"
          shown={limit}
          total={active.length}
          onMore={() => store.setState({ todoLimit: Math.min(limit + TODO_PAGE_SIZE, active.length) })}
          show={(todoLimit) => store.setState({ todoLimit })}
        />
      )}
    </>
  );
}
