import { bySortOrder } from "common/sort-order";
import type { Todo } from "common/tasks";

/** Each task followed by its subtasks, depth first. */
export const flattenTodos = (todos: Todo[]): Todo[] =>
  todos.flatMap((todo) => [todo, ...flattenTodos(todo.subtasks ?? [])]);

/** The children of a task without any: one array, so that its row sees no change. */
export const NO_SUBTASKS: Todo[] = [];

/**
 * The direct children of each task that has some, in their order. Given the index before, families without a change keep their
 * array, and so their rows are not drawn again.
 */
export function indexSubtasks(todos: Todo[], before?: ReadonlyMap<number, Todo[]>): Map<number, Todo[]> {
  const families = new Map<number, Todo[]>();
  for (const todo of todos) {
    if (!todo.parent_id) continue;
    const family = families.get(todo.parent_id);
    if (family) family.push(todo);
    else families.set(todo.parent_id, [todo]);
  }
  for (const [parent, family] of families) {
    family.sort(bySortOrder);
    const known = before?.get(parent);
    if (known?.length === family.length && family.every((todo, index) => todo === known[index]))
      families.set(parent, known);
  }
  return families;
}
