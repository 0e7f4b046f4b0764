import type { Backend } from "../core/backend";
import { notFound } from "../core/http";
import { createActivity } from "./activity";
import { createBelongings } from "./belongings";
import { createLists } from "./lists";
import type { StoredTodo } from "./records";
import { isLeftOut } from "./repeats";
import { createSections } from "./sections";
import { createTodos, type Found } from "./todos";
import { descendantsOf } from "./tree";

/** Deleted tasks, until they are gone for good. */
export function createTrash(backend: Backend) {
  const { todos, locate, toWrite, write } = createTodos(backend);
  const lists = createLists(backend);
  const sections = createSections(backend);
  const activity = createActivity(backend);
  const belongings = createBelongings(backend);

  function find(user: number, id: number): Found {
    const found = locate(user, id);
    if (!found?.todo.deleted_at) throw notFound("回收站中没有这个任务");
    return toWrite(found);
  }

  const goneWith = (owner: number, id: number) =>
    todos.list(owner).filter((todo) => todo.trashed_with === id);

  /** The one before would else count as continued for ever. A step that is done stays out of its task's next round. */
  function forgetNext(owner: number, id: number) {
    const before = todos.list(owner).find(({ continued }) => continued === id);
    if (before && !(before.completed && before.parent_id !== null))
      todos.update(owner, before.id, { continued: false }, { quiet: true });
  }

  return {
    /** Takes everything below the task along. */
    put(user: number, found: Found): Found[] {
      const { owner, todo, role } = toWrite(found);
      const deleted_at = backend.clock.now().toISOString();
      const below = descendantsOf(todos.list(owner), todo.id).filter((child) => !child.deleted_at);
      activity.write(owner, todo.id, user, "deleted");
      return [
        write(owner, todo, { deleted_at }),
        ...below.map((child) => write(owner, child, { deleted_at, trashed_with: todo.id })),
      ].map((each) => ({ owner, todo: each, role }));
    },

    /** Where the parent or the list is gone, the task comes back to the top level or to the inbox. */
    restore(user: number, id: number): Found {
      const { owner, todo, role } = find(user, id);
      const above = todo.parent_id === null ? undefined : todos.get(owner, todo.parent_id);
      const parent = above?.deleted_at ? undefined : above;
      const wanted = (parent ?? todo).list_id;
      const list_id = wanted !== null && lists.lists.get(owner, wanted) ? wanted : lists.inboxOf(owner).id;
      const bring = (each: StoredTodo, parent_id: number | null) =>
        write(owner, each, {
          deleted_at: null,
          trashed_with: null,
          list_id,
          parent_id,
          section_id: each.section_id && sections.isIn(each.section_id, list_id) ? each.section_id : null,
        });
      for (const child of goneWith(owner, id)) bring(child, child.parent_id);
      activity.write(owner, id, user, "restored");
      return { owner, todo: bring(todo, parent?.id ?? null), role };
    },

    /** Deletes for good and gives the stored files that nothing names any longer. */
    erase(user: number, id: number): string[] {
      const { owner, todo } = find(user, id);
      return [todo, ...goneWith(owner, id)].flatMap((each) => {
        if (isLeftOut(each)) forgetNext(owner, each.id);
        todos.remove(owner, each.id);
        return belongings.remove(owner, each.id);
      });
    },

    /** The tasks that were deleted themselves, newest first. */
    list: (user: number): Found[] =>
      todos
        .list(user)
        .filter(({ deleted_at, trashed_with }) => deleted_at && trashed_with === null)
        .sort((a, b) => Date.parse(b.deleted_at ?? "") - Date.parse(a.deleted_at ?? "") || b.id - a.id)
        .map((todo) => ({ owner: user, todo, role: "owner" })),
  };
}
