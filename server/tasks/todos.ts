import type { AccessRole, Todo } from "common/tasks";
import { createAccounts } from "../accounts";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { joinJson, withoutInternals, writeTodos } from "./json";
import { createLists } from "./lists";
import { type StoredTodo, TODO, type TodoFields } from "./records";

export interface Found {
  /** The account that keeps the task: the one whose list it is in. */
  owner: number;
  todo: StoredTodo;
  role: AccessRole;
}

/** The tasks of all accounts, as one of them may see them. */
export function createTodos(backend: Backend) {
  const { clock } = backend;
  const todos = backend.data.collection(TODO);
  const lists = createLists(backend);
  const { nameOf } = createAccounts(backend);

  function locate(user: number, id: number): Found | undefined {
    const found = todos.locate(id);
    if (!found) return undefined;
    const { owner, record: todo } = found;
    if (owner === user) return { owner, todo, role: "owner" };
    const reached = todo.list_id === null ? undefined : lists.reach(user, todo.list_id);
    return reached && { owner, todo, role: reached.role };
  }

  function find(user: number, id: number): Found {
    const found = locate(user, id);
    if (!found || found.todo.deleted_at) throw notFound("任务不存在或已被删除");
    return found;
  }

  function toWrite(found: Found): Found {
    if (found.role === "viewer") throw new Refusal(403, "该共享清单为只读，不能修改");
    return found;
  }

  return {
    todos,
    locate,
    /** A task outside the trash. */
    find,
    toWrite,
    findToWrite: (user: number, id: number) => toWrite(find(user, id)),
    /** Pages refill when the time of change is new, so two changes never share one. */
    write(owner: number, todo: StoredTodo, patch: Partial<TodoFields>): StoredTodo {
      const time = Math.max(clock.now().getTime(), Date.parse(todo.updated_at) + 1);
      return todos.update(owner, todo.id, { ...patch, updated_at: new Date(time).toISOString() });
    },
    visibleTo(user: number): Found[] {
      const own = todos.list(user).map((todo): Found => ({ owner: user, todo, role: "owner" }));
      const shared = lists.sharedWith(user).flatMap(({ owner, list, role }) =>
        todos
          .list(owner)
          .filter(({ list_id }) => list_id === list.id)
          .map((todo): Found => ({ owner, todo, role })),
      );
      return [...own, ...shared].filter(({ todo }) => !todo.deleted_at);
    },
    /** The record as it travels. Without `subtasks`, so that laying an answer over a task keeps its children. */
    show({ todo, role }: Found): Todo {
      const assignee_name = todo.assignee_id === null ? null : (nameOf(todo.assignee_id) ?? null);
      return { ...withoutInternals(todo), assignee_name, access_role: role };
    },
    written: (found: Found[]) => writeTodos(found, nameOf, "tree"),
    json: (found: Found[], form: "tree" | "flat") =>
      joinJson(writeTodos(found, nameOf, form).map(({ parts }) => parts)),
  };
}
