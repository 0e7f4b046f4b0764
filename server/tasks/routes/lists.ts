import type { TodoList, TodoListMember } from "common/tasks";
import { Hono } from "hono";
import { z } from "zod";
import { createAccounts } from "../../accounts";
import type { Backend } from "../../core/backend";
import { idParam, notFound, Refusal, readBody, type SignedIn } from "../../core/http";
import { createActivity } from "../activity";
import { createFolders } from "../folders";
import { createLists, type ReachedList } from "../lists";
import { createSections } from "../sections";
import { createSharing } from "../sharing";
import { createTodos } from "../todos";

const name = z.string().regex(/\S/, "清单名称不能为空").max(200, "清单名称最多 200 个字");
const newList = z.object({
  name,
  color: z.string().max(50).default("#3b82f6"),
  folder_id: z.int().nullish(),
});
const listPatch = z
  .object({ name, color: z.string().max(50), folder_id: z.int().nullable(), sort_order: z.number() })
  .partial();
const newMember = z.object({ account: z.string(), role: z.enum(["editor", "viewer"]).default("editor") });

export function todoLists(backend: Backend) {
  const { data } = backend;
  const { lists, memberships, inboxOf, reach, sharedWith, toOwn, membersOf } = createLists(backend);
  const { todos, write } = createTodos(backend);
  const folders = createFolders(backend);
  const { sections } = createSections(backend);
  const activity = createActivity(backend);
  const accounts = createAccounts(backend);
  const { nameOf } = accounts;
  const sharing = createSharing(backend);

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
      .sort((a, b) => a.sort_order - b.sort_order || a.id - b.id);
  }

  function reachOrRefuse(user: number, id: number): ReachedList {
    const reached = reach(user, id);
    if (!reached) throw notFound("清单不存在或已被删除");
    return reached;
  }

  const showMember = (id: number, role: TodoListMember["role"]): TodoListMember => ({
    id,
    name: nameOf(id) ?? "",
    role,
  });

  function showMembers(owner: number, list: number): TodoListMember[] {
    return [
      showMember(owner, "owner"),
      ...membersOf(list).map(({ user, membership }) => showMember(user, membership.role)),
    ];
  }

  return new Hono<SignedIn>()
    .get("/todo-lists", (context) => {
      const user = context.var.userId;
      inboxOf(user);
      const own = lists.list(user).map((list): ReachedList => ({ owner: user, list, role: "owner" }));
      return context.json(show(user, [...own, ...sharedWith(user)]));
    })
    .post("/todo-lists", async (context) => {
      const user = context.var.userId;
      const { folder_id, ...wanted } = await readBody(context, newList);
      const list = data.transaction(() =>
        lists.insert(user, {
          ...wanted,
          folder_id: folders.known(user, folder_id ?? null),
          sort_order: Math.max(-1, ...lists.list(user).map(({ sort_order }) => sort_order)) + 1,
          inbox: false,
        }),
      );
      return context.json(show(user, [{ owner: user, list, role: "owner" }])[0]);
    })
    .put("/todo-lists/:id", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const patch = await readBody(context, listPatch);
      data.transaction(() => {
        const { list, role } = reachOrRefuse(user, id);
        if (patch.folder_id !== undefined) patch.folder_id = folders.known(user, patch.folder_id);
        if (role === "owner") {
          if (list.inbox && patch.name !== undefined && patch.name !== list.name) {
            throw new Refusal(400, "收集箱不能重命名");
          }
          lists.update(user, id, patch);
          return;
        }
        // A member arranges a shared list among the own ones, and changes nothing for the others.
        const { folder_id, sort_order, ...ownersOnly } = patch;
        if (Object.keys(ownersOnly).length > 0) toOwn(user, id);
        const place = memberships.list(user).find(({ list_id }) => list_id === id);
        if (place) {
          memberships.update(user, place.id, {
            folder_id: folder_id === undefined ? place.folder_id : folder_id,
            sort_order: sort_order ?? place.sort_order,
          });
        }
      });
      return context.json(show(user, [reachOrRefuse(user, id)])[0]);
    })
    .delete("/todo-lists/:id", (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      data.transaction(() => {
        if (toOwn(user, id).inbox) throw new Refusal(400, "收集箱不能删除");
        const inbox = inboxOf(user).id;
        for (const todo of todos.list(user)) {
          if (todo.list_id !== id) continue;
          const assignee_id = todo.assignee_id === user ? user : null;
          write(user, todo, { list_id: inbox, section_id: null, assignee_id });
          activity.write(user, todo.id, user, "moved");
        }
        for (const section of sections.list(user))
          if (section.list_id === id) sections.remove(user, section.id);
        sharing.dissolve(id);
        lists.remove(user, id);
      });
      return context.json({});
    })
    .get("/todo-lists/:id/members", (context) => {
      const { owner, list } = reachOrRefuse(context.var.userId, idParam(context));
      return context.json(showMembers(owner, list.id));
    })
    .post("/todo-lists/:id/members", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const { account, role } = await readBody(context, newMember);
      const shared = data.transaction(() => {
        if (toOwn(user, id).inbox) throw new Refusal(400, "收集箱不能共享");
        const member = accounts.named(account.trim())?.id;
        if (member === undefined) throw notFound("没有找到这个账号");
        if (member === user) throw new Refusal(400, "你已经是这个清单的所有者");
        const known = membersOf(id).find((each) => each.user === member);
        if (known) memberships.update(member, known.membership.id, { role });
        else {
          const last = Math.max(-1, ...lists.list(member).map(({ sort_order }) => sort_order));
          memberships.insert(member, { list_id: id, role, folder_id: null, sort_order: last + 1 });
        }
        return member;
      });
      return context.json(showMember(shared, role));
    })
    .delete("/todo-lists/:id/members/:memberId", (context) => {
      const id = idParam(context);
      const member = idParam(context, "memberId");
      data.transaction(() => {
        const { owner } = reachOrRefuse(context.var.userId, id);
        if (member !== context.var.userId) toOwn(context.var.userId, id);
        sharing.removeMember(owner, id, member);
      });
      return context.json({});
    });
}
