import { bySortOrder } from "common/sort-order";
import type { TodoList } from "common/tasks";
import { createAccounts } from "../accounts";
import type { Backend } from "../core/backend";
import { createLists, type ReachedList } from "./lists";
import { createTodos } from "./todos";

/** Lists as one account sees them: in its own places, with its role and the counts. */
export function createListSummaries(backend: Backend) {
  const { memberships, inboxOf, reachedBy, toRead } = createLists(backend);
  const { todos } = createTodos(backend);
  const { nameOf } = createAccounts(backend);

  /** Open and completed top-level tasks by list, so that a badge says what the list shows. */
  function countsOf(owner: number) {
    const counts = new Map<number, { total_todos: number; completed_todos: number }>();
    const inbox = inboxOf(owner).id;
    for (const todo of todos.list(owner)) {
      if (todo.parent_id !== null || todo.deleted_at || todo.abandoned) continue;
      const list = todo.list_id ?? inbox;
      const count = counts.get(list) ?? { total_todos: 0, completed_todos: 0 };
      counts.set(list, count);
      count.total_todos++;
      if (todo.completed) count.completed_todos++;
    }
    return counts;
  }

  function show(user: number, reached: ReachedList[]): TodoList[] {
    const owners = new Set(reached.map(({ owner }) => owner));
    const counts = new Map([...owners].map((owner) => [owner, countsOf(owner)]));
    const places = new Map(memberships.list(user).map((membership) => [membership.list_id, membership]));
    const shared = new Set(
      memberships
        .owners()
        .flatMap((member) => memberships.list(member))
        .map((m) => m.list_id),
    );
    return reached
      .map(({ owner, list, role }) => {
        const { folder_id, sort_order } = places.get(list.id) ?? list;
        return {
          id: list.id,
          name: list.name,
          color: list.color,
          folder_id,
          sort_order,
          access_role: role,
          owner_name: nameOf(owner) ?? "",
          shared: shared.has(list.id),
          ...(counts.get(owner)?.get(list.id) ?? { total_todos: 0, completed_todos: 0 }),
        };
      })
      .sort(bySortOrder);
  }

  return {
    all(user: number): TodoList[] {
      // The inbox is made when it is first asked for.
      inboxOf(user);
      return show(user, reachedBy(user));
    },
    one: (user: number, id: number) => show(user, [toRead(user, id)])[0],
  };
}
