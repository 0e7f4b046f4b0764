import type { Todo } from "common/tasks";
import { memo } from "react";
import { useTaskDrag } from "../drag/useTaskDrag";
import { NO_SUBTASKS } from "../rules/todo-tree";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { TodoTaskRow } from "./TodoTaskRow";

interface TaskRowProps {
  todoId: number;
  /** 0 for a top-level row. */
  depth?: number;
}

/** A task of the page with all that its row can do. Changes of other tasks don't draw it again. */
export const TaskRow = memo(function TaskRow({ todoId, depth = 0 }: TaskRowProps) {
  const todo = useTasks((state) => state.todosById.get(todoId));
  return todo && <Row todo={todo} depth={depth} />;
});

const renderSubtask = ({ id }: Todo, depth: number) => <TaskRow key={id} todoId={id} depth={depth} />;

function Row({ todo, depth }: { todo: Todo; depth: number }) {
  const store = useTasksStore();
  const { id } = todo;
  return (
    <TodoTaskRow
      todo={todo}
      depth={depth}
      subtasks={useTasks((state) => state.subtasks.get(id) ?? NO_SUBTASKS)}
      lists={useTasks((state) => state.lists)}
      rowDetails={useTasks((state) => state.rowDetails)}
      isRenaming={useTasks((state) => state.renamingTodoId === id)}
      isSelected={useTasks((state) => state.selectedTodoId === id)}
      isBatchSelected={useTasks((state) => state.batchSelection.has(id))}
      {...useTaskDrag(todo)}
      onToggle={() => store.toggleTodoCompleted(id)}
      onSelect={store.selectTodoRow}
      onKeyDown={({ key }) => key === "Delete" && store.deleteTodo(id)}
      onContextMenu={store.openTaskMenu}
      onStartRename={() => store.setState({ renamingTodoId: id, selectedTodoId: null })}
      onRename={(title) => {
        store.setState({ renamingTodoId: null });
        store.updateTodo(id, { title });
      }}
      onCancelRename={() => store.setState({ renamingTodoId: null })}
      onPromoteSubtask={store.promoteTodo}
      onAddSubtask={(title) => store.addSubtask(id, title)}
      renderSubtask={renderSubtask}
    />
  );
}
