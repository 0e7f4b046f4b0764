import type { Todo, TodoSection } from "common/tasks";
import { inOrder } from "../state/sidebar-order";

export interface BoardColumn {
  /** Null is for tasks without a section. */
  sectionId: number | null;
  label: string;
  todoIds: number[];
}

/** The sections of the open list with their tasks, then the tasks without one. */
export function boardColumns(todos: Todo[], sections: TodoSection[], listId: number | null): BoardColumn[] {
  const columns: BoardColumn[] = [
    ...inOrder(sections.filter((section) => section.list_id === listId)).map(({ id, name }) => ({
      sectionId: id,
      label: name,
      todoIds: [],
    })),
    { sectionId: null, label: "无分区", todoIds: [] },
  ];
  for (const { id, section_id } of todos)
    (columns.find(({ sectionId }) => sectionId === section_id) ?? columns.at(-1))?.todoIds.push(id);
  return columns;
}
