import type { Todo } from "common/tasks";
import { memo } from "react";
import { dropMarksOf, useTaskDragHandlers } from "../drag/useTaskDrag";
import { handleTodoRowKey } from "../palette/task-keys";
import { NO_SUBTASKS } from "../rules/todo-tree";
import { useTaskParts, useTasksStore } from "../state/TasksProvider";
import { TodoTaskRow } from "./TodoTaskRow";
import { useRename } from "./useRename";

interface TaskRowProps {
  todoId: number;
  /** 0 for a top-level row. */
  depth?: number;
}

/**
 * Stands outside the component so that each render passes the same function down.
 */
const renderSubtask = ({ id }: Todo, depth: number) => <TaskRow key={id} todoId={id} depth={depth} />;

/**
 * Must keep in step with the selector in TaskRow: a field read there belongs here too, including
 * those meant for dropMarksOf.
 */
const SHOWN = [
  "todosById",
  "subtasks",
  "lists",
  "rowDetails",
  "today",
  "draggedTodoId",
  "renamingTodoId",
  "selectedTodoId",
  "batchSelection",
  "dropOverTodoId",
  "dropTarget",
  "dropPosition",
] as const;

/** A task of the page with all that its row can do. Changes of other tasks don't draw it again. */
export const TaskRow = memo(function TaskRow({ todoId: id, depth = 0 }: TaskRowProps) {
  const store = useTasksStore();
  const { todo, ...shown } = useTaskParts(
    (state) => ({
      todo: state.todosById.get(id),
      subtasks: state.subtasks.get(id) ?? NO_SUBTASKS,
      lists: state.lists,
      rowDetails: state.rowDetails,
      today: state.today,
      isDragged: state.draggedTodoId === id,
      isRenaming: state.renamingTodoId === id,
      isSelected: state.selectedTodoId === id,
      isBatchSelected: state.batchSelection.has(id),
      ...dropMarksOf(state, id),
    }),
    SHOWN,
  );
  const drag = useTaskDragHandlers();
  const { firstTitle, rename } = useRename(todo, shown.isRenaming);
  // Comes after the hooks, since React needs them called in the same order on each render, even
  // when the id has no task.
  if (!todo) return null;
  return (
    <TodoTaskRow
      {...shown}
      {...drag}
      todo={todo}
      depth={depth}
      onToggle={() => store.toggleTodoCompleted(id)}
      onSelect={store.selectTodoRow}
      onKeyDown={(event) => handleTodoRowKey(store, event, todo)}
      onContextMenu={store.openTaskMenu}
      onStartRename={store.startRenaming}
      firstTitle={firstTitle}
      onRename={rename}
      onCancelRename={() => rename()}
      onPromoteSubtask={store.promoteTodo}
      onAddSubtask={(title) => store.addSubtask(id, title)}
      renderSubtask={renderSubtask}
    />
  );
});
