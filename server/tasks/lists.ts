import { RECORD_COLORS } from "common/record-colors";
import { orderAfter } from "common/sort-order";
import { INBOX_NAME } from "common/task-codes";
import type { AccessRole } from "common/tasks";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { LIST, MEMBERSHIP, type StoredList } from "./records";

export interface ReachedList {
  owner: number;
  list: StoredList;
  role: AccessRole;
}

/** Which lists an account reaches, its own and those shared with it. */
export function createLists({ data }: Backend) {
  const lists = data.collection(LIST);
  const memberships = data.collection(MEMBERSHIP);

  function reach(user: number, id: number): ReachedList | undefined {
    const found = lists.locate(id);
    if (!found) return undefined;
    const { owner, record: list } = found;
    if (owner === user) return { owner, list, role: "owner" };
    const membership = memberships.list(user).find(({ list_id }) => list_id === id);
    return membership && { owner, list, role: membership.role };
  }

  function toRead(user: number, id: number): ReachedList {
    const reached = reach(user, id);
    if (!reached) throw notFound("清单不存在或已被删除");
    return reached;
  }

  const sharedWith = (user: number): ReachedList[] =>
    memberships.list(user).flatMap(({ list_id, role }) => {
      const found = lists.locate(list_id);
      return found ? [{ owner: found.owner, list: found.record, role }] : [];
    });

  return {
    lists,
    memberships,
    reach,
    toRead,
    sharedWith,
    reachedBy: (user: number): ReachedList[] => [
      ...lists.list(user).map((list): ReachedList => ({ owner: user, list, role: "owner" })),
      ...sharedWith(user),
    ],
    /** Behind all lists that the account sees. */
    lastOrder: (user: number) => orderAfter([...lists.list(user), ...memberships.list(user)]),
    inboxOf: (user: number): StoredList =>
      lists.list(user).find(({ inbox }) => inbox) ??
      lists.insert(user, {
        name: INBOX_NAME,
        color: RECORD_COLORS[0],
        folder_id: null,
        sort_order: -1,
        inbox: true,
      }),
    /** The list, for putting tasks into it. */
    toWrite(user: number, id: number): ReachedList {
      const reached = reach(user, id);
      if (!reached) throw new Refusal(400, "清单不存在或已被删除");
      if (reached.role === "viewer") throw new Refusal(403, "该共享清单为只读，不能修改");
      return reached;
    },
    /** The list, for what only its owner may do. */
    toOwn(user: number, id: number): StoredList {
      const reached = toRead(user, id);
      if (reached.role !== "owner") throw new Refusal(403, "只有清单所有者可以这样做");
      return reached.list;
    },
    membersOf: (listId: number) =>
      memberships.owners().flatMap((user) =>
        memberships
          .list(user)
          .filter(({ list_id }) => list_id === listId)
          .map((membership) => ({ user, membership })),
      ),
  };
}
