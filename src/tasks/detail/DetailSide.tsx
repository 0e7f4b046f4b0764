/*
 * Picks the detail panel from the selection in the tasks store and wires its buttons to store
 * actions. A selected event wins over a selected task, and closing either panel clears just its
 * own selection, so a task that was selected under an event shows again once the event is closed.
 */
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { CalendarEventDetailPanel } from "./event/CalendarEventDetailPanel";
import { TodoDetailPanel } from "./TodoDetailPanel";

/** What stands beside the list: the selected event, else the selected task. */
export function DetailSide({ width }: { width: number }) {
  const store = useTasksStore();
  const event = useTasks((state) => state.selectedEvent);
  const todo = useTasks(({ selectedTodoId, todosById }) => todosById.get(selectedTodoId ?? 0) ?? null);

  if (event)
    return (
      <CalendarEventDetailPanel
        event={event}
        width={width}
        storage={store}
        onToggle={() => store.toggleCalendarEvent(event)}
        onDelete={() => store.deleteCalendarEvent(event)}
        onClose={() => store.setState({ selectedEvent: null })}
      />
    );
  return (
    <TodoDetailPanel
      todo={todo}
      width={width}
      onToggle={() => todo && store.toggleTodoCompleted(todo.id)}
      onClose={() => store.setState({ selectedTodoId: null })}
      onChangedElsewhere={store.refreshTodoData}
    />
  );
}
