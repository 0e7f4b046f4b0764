import type { Todo } from "common/tasks";
import { useLayoutEffect, useRef } from "react";
import { useTasksStore } from "../state/TasksProvider";

/** Ends the renaming of a row or card; without a title it stays as it is. */
export function useRename(todo: Todo | undefined, isRenaming: boolean) {
  const store = useTasksStore();
  /** The task as it was when its field opened. A load may change it, or take it away, under the typing hand. */
  const typedInto = useRef(todo);
  useLayoutEffect(() => {
    if (todo && !isRenaming) typedInto.current = todo;
  });
  return (title?: string) => {
    const from = typedInto.current;
    store.setState({ renamingTodoId: null });
    if (title && from) store.updateTodo(from.id, { title }, { from });
  };
}
