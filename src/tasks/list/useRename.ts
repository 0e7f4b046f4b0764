import type { Todo } from "common/tasks";
import { useState } from "react";
import { useTasksStore } from "../state/TasksProvider";

/** The renaming of a row or card: the title that its field starts with, and its end, which without a title changes nothing. */
export function useRename(todo: Todo | undefined, isRenaming: boolean) {
  const store = useTasksStore();
  /** The task as it was when its field opened. A load may change it, or take it away, under the typing hand. */
  const [from, setFrom] = useState<Todo>();
  if (isRenaming && todo && !from) {
    // What was typed in the panel may still be on its way.
    const { title } = store.draftOf(todo).draft.getState().form;
    setFrom({ ...todo, title: title.trim() ? title : todo.title });
  } else if (!isRenaming && from) setFrom(undefined);
  return {
    firstTitle: from?.title,
    rename(title?: string) {
      store.setState({ renamingTodoId: null });
      if (title && from) store.renameTodo(from, title);
    },
  };
}
