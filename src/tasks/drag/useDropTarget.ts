import type { DragEvent } from "react";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { type Carried, carries, dropped, halfUnderPointer, isCarried, leaves } from "./carrying";
import "./drag.css";

export interface Drop {
  type: Carried;
  /** Into the element, before it, or beside it: before or after, whichever edge is nearer. */
  place: "into" | "before" | "beside";
  /** The element's own value, which it does not take. */
  self?: string;
  drop(value: string, position: "before" | "after"): void;
}

/**
 * Lets an element take drags of the task page: spread the result on it. Of `drops` the first that fits counts. `key`
 * names the element among all targets of the page.
 */
export function useDropTarget(key: string, drops: Drop[]) {
  const store = useTasksStore();
  const mark = useTasks(({ dropTarget, dropOverTodoId, dropPosition }) => {
    if (dropTarget !== key) return undefined;
    // With a task under the pointer the position is that beside the task.
    return (dropOverTodoId === null && dropPosition) || "into";
  });

  const fitting = (event: DragEvent) =>
    drops.find(({ type, self }) => carries(event, type) && !(self && isCarried(type, self)));

  function positionOf(event: DragEvent, { place }: Drop) {
    if (place !== "beside") return "before";
    // What is folded out below the first row of an element counts as its lower half.
    return halfUnderPointer(event, event.currentTarget.firstElementChild ?? event.currentTarget);
  }

  return {
    "data-drop": mark,
    onDragOver(event: DragEvent) {
      const drop = fitting(event);
      if (!drop) return;
      event.preventDefault();
      event.stopPropagation();
      event.dataTransfer.dropEffect = "move";
      store.setState({
        dropTarget: key,
        dropOverTodoId: null,
        dropPosition: drop.place === "into" ? null : positionOf(event, drop),
      });
    },
    onDragLeave(event: DragEvent) {
      if (leaves(event) && store.getState().dropTarget === key)
        store.setState({ dropTarget: "", dropPosition: null });
    },
    onDrop(event: DragEvent) {
      const drop = fitting(event);
      if (!drop) return;
      event.preventDefault();
      event.stopPropagation();
      const position = positionOf(event, drop);
      store.endDrag();
      drop.drop(dropped(event, drop.type), position);
    },
  };
}

/** Lets an element take dragged tasks. */
export const useTaskDropTarget = (key: string, drop: (todoId: number) => void) =>
  useDropTarget(key, [{ type: "todo", place: "into", drop: (id) => drop(Number(id)) }]);

export const sectionDropKey = (sectionId: number | null) => `section:${sectionId ?? "none"}`;

/** Lets a section of the open list take dragged tasks; null is for those without a section. */
export function useSectionDropTarget(sectionId: number | null) {
  const store = useTasksStore();
  return useTaskDropTarget(sectionDropKey(sectionId), (todoId) =>
    store.dropTodosOnSection(todoId, sectionId),
  );
}

/** Lets the place below the subtasks of a task take another place among them: the last one. */
export function useLastSubtaskDropTarget(parentId: number) {
  const store = useTasksStore();
  return useDropTarget(`subtasks:${parentId}`, [
    {
      type: "subtask",
      place: "before",
      drop(id) {
        const last = store.getState().subtasks.get(parentId)?.at(-1);
        if (last) store.reorderTodo(Number(id), last.id, "after");
      },
    },
  ]);
}
