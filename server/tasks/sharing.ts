import type { Backend } from "../core/backend";
import { notFound } from "../core/http";
import { createBelongings } from "./belongings";
import { createLists } from "./lists";
import { createTodos } from "./todos";

/** How the sharing of a list ends. Call these in a transaction. */
export function createSharing(backend: Backend) {
  const { lists, memberships, membersOf, sharedWith } = createLists(backend);
  const { todos, write } = createTodos(backend);
  const belongings = createBelongings(backend);

  /** The member's tasks stay in the list, assigned to nobody. */
  function removeMember(owner: number, list: number, member: number) {
    const place = memberships.list(member).find(({ list_id }) => list_id === list);
    if (!place) throw notFound("这个账号不在清单中");
    memberships.remove(member, place.id);
    for (const todo of todos.list(owner)) {
      if (todo.list_id === list && todo.assignee_id === member) write(owner, todo, { assignee_id: null });
    }
  }

  function dissolve(list: number) {
    for (const { user, membership } of membersOf(list)) memberships.remove(user, membership.id);
  }

  return {
    removeMember,
    dissolve,
    /** For an account that is removed: it leaves the lists of others, and they lose its lists. */
    endAll(user: number) {
      for (const { owner, list } of sharedWith(user)) removeMember(owner, list.id, user);
      for (const { id } of lists.list(user)) dissolve(id);
      belongings.unlink(new Set(todos.list(user).map(({ id }) => id)));
    },
  };
}
