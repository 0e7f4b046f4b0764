/** How many tasks may stand above one. Far more than the page offers; without a bound no tree could be drawn. */
export const MOST_DEPTH = 20;

interface Placed {
  id: number;
  parent_id: number | null;
}

/** Everything below one task, parents before their children. */
export function descendantsOf<T extends Placed>(todos: readonly T[], id: number): T[] {
  const children = new Map<number, T[]>();
  for (const todo of todos) {
    if (todo.parent_id === null) continue;
    const siblings = children.get(todo.parent_id);
    if (siblings) siblings.push(todo);
    else children.set(todo.parent_id, [todo]);
  }
  const found = [...(children.get(id) ?? [])];
  for (const todo of found) found.push(...(children.get(todo.id) ?? []));
  return found;
}

/** How many levels stand below one task. */
export function heightOf(todos: readonly Placed[], id: number): number {
  const levels = new Map<number | null, number>([[id, 0]]);
  let height = 0;
  for (const todo of descendantsOf(todos, id)) {
    // The deepest ones come last.
    height = (levels.get(todo.parent_id) ?? 0) + 1;
    levels.set(todo.id, height);
  }
  return height;
}
