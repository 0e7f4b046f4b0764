import type { Todo } from "common/tasks";
import { flattenTodos } from "../rules/todo-tree";

const flattened = new WeakMap<Todo, Todo[]>();

/**
 * The tree of an answer as the page keeps it: children are found through `subtasks` of the state alone. What comes once
 * more, from the request cache or in a later list, gives the same objects.
 */
export const flatTodos = (answer: Todo[]): Todo[] =>
  answer.flatMap((tree) => {
    const known = flattened.get(tree);
    if (known) return known;
    const todos = flattenTodos([tree]).map(({ subtasks: _, ...todo }) => todo);
    flattened.set(tree, todos);
    return todos;
  });

/** The tasks and all that stand below them. */
export function withDescendants(ids: Iterable<number>, subtasks: ReadonlyMap<number, Todo[]>): Set<number> {
  const found = new Set(ids);
  for (const id of found) for (const child of subtasks.get(id) ?? []) found.add(child.id);
  return found;
}

/** New values by the id of their task. */
export type TodoPatches = ReadonlyMap<number, Partial<Todo>>;

export const patchTodos = (todos: Todo[], patches: TodoPatches): Todo[] =>
  todos.map((todo) => (patches.has(todo.id) ? { ...todo, ...patches.get(todo.id) } : todo));
