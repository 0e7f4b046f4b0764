import type { Todo } from "common/tasks";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { NEST, openTaskDrag, type TaskDrag } from "./taskDrag";

const opened = new WeakMap<object, TaskDrag>();

/** The handlers of dragged tasks, the same functions for every row and card of a page. */
export function useTaskDragHandlers(): TaskDrag {
  const store = useTasksStore();
  const known = opened.get(store) ?? openTaskDrag(store);
  opened.set(store, known);
  return known;
}

/** All that a `TodoTaskRow` needs for dragging: spread it on the row. */
export function useTaskDrag({ id }: Pick<Todo, "id">) {
  const mark = useTasks((state) => {
    if (state.dropOverTodoId !== id) return null;
    return state.dropTarget === NEST ? NEST : state.dropPosition;
  });
  return {
    ...useTaskDragHandlers(),
    isDragTarget: mark !== null,
    isNestTarget: mark === NEST,
    dragInsertPosition: mark === NEST ? null : mark,
  };
}
