import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { createTodos, type Found } from "./todos";

interface Creation extends Stored {
  key: string;
  todo_id: number;
}

/**
 * Clients that got no answer send a new task again under the same key. They get the one that was made the first time,
 * also when it has been deleted since.
 */
export function createCreations(backend: Backend) {
  const creations = backend.data.collection<Creation>("todo-creation");
  const { locate } = createTodos(backend);
  return {
    once(user: number, key: string | undefined, create: () => Found): Found {
      if (!key) return create();
      const made = creations.list(user).find((creation) => creation.key === key);
      const known = made && locate(user, made.todo_id);
      if (known) return known;
      const created = create();
      creations.insert(user, { key, todo_id: created.todo.id });
      return created;
    },
  };
}
