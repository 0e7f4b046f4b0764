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
