import type { Todo } from "common/tasks";
import type { DragEvent } from "react";
import type { TasksStore } from "../state/store";
import { carries, carry, dropped, halfUnderPointer } from "./carrying";
import { sectionDropKey } from "./useDropTarget";

/** Named as the props of `TodoTaskRow`. */
export interface TaskDrag {
  onDragStart(event: DragEvent, todo: Todo): void;
  onDragEnd(): void;
  onDragOverTask(event: DragEvent, todo: Todo): void;
  onDropOnTask(event: DragEvent, todo: Todo): void;
}

export const NEST = "nest";

export function createTaskDrag(store: TasksStore): TaskDrag {
  const { getState, setState, endDrag } = store;

  /** Whether a task lies in another of the sections that the open list shows. */
  function isInOtherSection(todo: Todo, target: Todo) {
    const { selectedListId, listViewMode, groupBy } = getState();
    const isGrouped = listViewMode === "list" && groupBy !== "default" && groupBy !== "none";
    const showsSections = selectedListId !== null && !isGrouped;
    return showsSections && !todo.parent_id && !target.parent_id && todo.section_id !== target.section_id;
  }

  /** Rows are not told when the pointer leaves them: over what takes no task, no row is marked. */
  function followPointer() {
    const drag = new AbortController();
    const { signal } = drag;
    const unmark = (event: Event) => {
      if (!event.defaultPrevented) setState({ dropOverTodoId: null, dropTarget: "", dropPosition: null });
    };
    document.addEventListener("dragover", unmark, { signal });
    // A row that the drop takes out of the list tells nobody of the drag's end.
    for (const end of ["drop", "dragend"])
      document.addEventListener(end, () => drag.abort(), { signal, capture: true });
  }

  return {
    onDragStart(event, { id, parent_id }) {
      carry(event, { todo: String(id), ...(parent_id && { subtask: String(id) }) });
      event.dataTransfer.setData("text/plain", String(id));
      // The whole row, whatever part of it was taken hold of.
      const row = event.currentTarget.getBoundingClientRect();
      event.dataTransfer.setDragImage(event.currentTarget, event.clientX - row.left, event.clientY - row.top);
      setState({ draggedTodoId: id, dropOverTodoId: null });
      followPointer();
    },
    onDragEnd: endDrag,

    onDragOverTask(event, target) {
      const { draggedTodoId, todosById } = getState();
      if (!carries(event, "todo") || draggedTodoId === null || draggedTodoId === target.id) return;
      event.preventDefault();
      event.stopPropagation();
      event.dataTransfer.dropEffect = "move";
      const todo = todosById.get(draggedTodoId);
      const section = todo && isInOtherSection(todo, target) ? sectionDropKey(target.section_id) : "";
      setState({
        dropOverTodoId: target.id,
        dropTarget: event.shiftKey ? NEST : section,
        dropPosition: event.shiftKey ? null : halfUnderPointer(event, event.currentTarget),
      });
    },

    onDropOnTask(event, target) {
      if (!carries(event, "todo")) return;
      event.preventDefault();
      event.stopPropagation();
      endDrag();
      const todo = getState().todosById.get(Number(dropped(event, "todo")));
      if (!todo || todo.id === target.id) return;
      if (event.shiftKey) return store.nestTodo(todo.id, target.id);
      if (isInOtherSection(todo, target)) {
        store.dropTodosOnSection(todo.id, target.section_id);
        if (getState().sortBy !== "order") return;
      }
      store.reorderTodo(todo.id, target.id, halfUnderPointer(event, event.currentTarget));
    },
  };
}
