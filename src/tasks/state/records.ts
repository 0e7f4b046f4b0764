import type { Todo } from "common/tasks";
import { flattenTodos } from "../rules/todo-tree";

export function isSame<Entity extends object>(a: Entity, b: Entity) {
  if (a === b) return true;
  const fields = Object.keys(a) as (keyof Entity)[];
  return fields.length === Object.keys(b).length && fields.every((field) => Object.is(a[field], b[field]));
}

/** The records of an answer, but the known objects where nothing changed, so that nothing is drawn again. */
export function keepKnown<Entity extends { id: number }>(known: Entity[], answer: Entity[]): Entity[] {
  const knownById = new Map(known.map((record) => [record.id, record]));
  let news = known.length !== answer.length;
  const records = answer.map((record, index) => {
    const before = knownById.get(record.id);
    const kept = before && isSame(before, record) ? before : record;
    if (kept !== known[index]) news = true;
    return kept;
  });
  return news ? records : known;
}

const flattened = new WeakMap<Todo[], Todo[]>();

/**
 * The tree of an answer as the page keeps it: children are found through `subtasks` of the state alone. An answer that
 * comes from the request cache once more gives the same objects.
 */
export function flatTodos(answer: Todo[]): Todo[] {
  const known = flattened.get(answer);
  if (known) return known;
  const todos = flattenTodos(answer).map(({ subtasks: _, ...todo }) => todo);
  flattened.set(answer, todos);
  return todos;
}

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
