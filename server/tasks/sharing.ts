import type { TodoListMember } from "common/tasks";
import type { z } from "zod";
import { createAccounts } from "../accounts";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { createBelongings } from "./belongings";
import type { newMember } from "./bodies";
import { createLists } from "./lists";
import { createTodos } from "./todos";

/** Who shares a list, and how that begins and ends. Call the changes in a transaction. */
export function createSharing(backend: Backend) {
  const { lists, memberships, lastOrder, membersOf, sharedWith, toRead, toOwn } = createLists(backend);
  const { todos, write } = createTodos(backend);
  const belongings = createBelongings(backend);
  const accounts = createAccounts(backend);

  const show = (id: number, role: TodoListMember["role"]): TodoListMember => ({
    id,
    name: accounts.nameOf(id) ?? "",
    role,
  });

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
    dissolve,
    members(user: number, list: number): TodoListMember[] {
      return [
        show(toRead(user, list).owner, "owner"),
        ...membersOf(list).map((member) => show(member.user, member.membership.role)),
      ];
    },
    /** For an account that is a member already, only the role changes. */
    share(user: number, list: number, { account, role }: z.infer<typeof newMember>): TodoListMember {
      if (toOwn(user, list).inbox) throw new Refusal(400, "收集箱不能共享");
      const member = accounts.named(account.trim())?.id;
      if (member === undefined) throw notFound("没有找到这个账号");
      if (member === user) throw new Refusal(400, "你已经是这个清单的所有者");
      const known = membersOf(list).find((each) => each.user === member);
      if (known) memberships.update(member, known.membership.id, { role });
      else {
        const sort_order = lastOrder(member);
        memberships.insert(member, { list_id: list, role, folder_id: null, sort_order });
      }
      return show(member, role);
    },
    /** A member may leave; only the owner removes another. */
    unshare(user: number, list: number, member: number) {
      const { owner } = toRead(user, list);
      if (member !== user) toOwn(user, list);
      removeMember(owner, list, member);
    },
    /** For an account that is removed: it leaves the lists of others, and they lose its lists. */
    endAll(user: number) {
      for (const { owner, list } of sharedWith(user)) removeMember(owner, list.id, user);
      for (const { id } of lists.list(user)) dissolve(id);
      belongings.unlink(new Set(todos.list(user).map(({ id }) => id)));
    },
  };
}
