import type { Todo } from "common/tasks";
import type { TasksState } from "../state/state";
import { useTaskParts, useTasksStore } from "../state/TasksProvider";
import { createTaskDrag, NEST, type TaskDrag } from "./task-drag";

const opened = new WeakMap<object, TaskDrag>();

/** The handlers of dragged tasks, the same functions for every row and card of a page. */
export function useTaskDragHandlers(): TaskDrag {
  const store = useTasksStore();
  const known = opened.get(store) ?? createTaskDrag(store);
  opened.set(store, known);
  return known;
}

/** How a task is marked while another one is dragged over it. */
export function dropMarksOf(
  state: Pick<TasksState, "dropOverTodoId" | "dropTarget" | "dropPosition">,
  id: number,
) {
  const isDragTarget = state.dropOverTodoId === id;
  const isNestTarget = isDragTarget && state.dropTarget === NEST;
  return {
    isDragTarget,
    isNestTarget,
    dragInsertPosition: isDragTarget && !isNestTarget ? state.dropPosition : null,
  };
}

/** All that a task needs for dragging: spread it on its row or card. */
export const useTaskDrag = ({ id }: Pick<Todo, "id">) => ({
  ...useTaskDragHandlers(),
  ...useTaskParts((state) => dropMarksOf(state, id)),
});
