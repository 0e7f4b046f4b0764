import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { createLists } from "./lists";
import type { StoredTodo, TodoPatch } from "./records";
import { createSections } from "./sections";
import { createTodos, type Found } from "./todos";
import { heightOf, MOST_DEPTH } from "./tree";

/** Which list, section and parent a task has. */
export function createPlaces(backend: Backend) {
  const { todos, locate, toWrite } = createTodos(backend);
  const lists = createLists(backend);
  const sections = createSections(backend);

  /** The list a task counts to; none written means the inbox of the account that keeps it. */
  const listOf = (owner: number, { list_id }: Pick<StoredTodo, "list_id">) =>
    list_id ?? lists.inboxOf(owner).id;

  /** The ids of a task and of all that stand above it. */
  function pathOf({ owner, todo }: Found): number[] {
    const path: number[] = [];
    for (let above: StoredTodo | undefined = todo; above; ) {
      path.push(above.id);
      above = above.parent_id === null ? undefined : todos.get(owner, above.parent_id);
    }
    return path;
  }

  /** New tasks stand on top, also in views of several lists; the steps of a task in the order in which they were written. */
  function orderOfNew(owner: number, parent_id: number | null): number {
    const orders = todos
      .list(owner)
      .filter((todo) => todo.parent_id === parent_id)
      .map(({ sort_order }) => sort_order);
    if (orders.length === 0) return 0;
    return parent_id === null
      ? orders.reduce((least, order) => Math.min(least, order)) - 1
      : orders.reduce((most, order) => Math.max(most, order)) + 1;
  }

  function parentFor(user: number, id: number, child?: Found): Found {
    const parent = locate(user, id);
    if (!parent || parent.todo.deleted_at) throw new Refusal(400, "父任务不存在或已被删除");
    const above = pathOf(parent);
    if (child && above.includes(child.todo.id))
      throw new Refusal(400, "不能把任务移动到自己或自己的后代任务下");
    // What is too deep from before the bound may still stay or move up.
    if (!child || above.length >= pathOf(child).length) {
      const below = child ? heightOf(todos.list(child.owner), child.todo.id) : 0;
      if (above.length + below > MOST_DEPTH) throw new Refusal(400, "子任务层级过深，请放到更上层的任务下");
    }
    return toWrite(parent);
  }

  return {
    listOf,
    /**
     * Where a task comes to stand by a change. A section, parent or assignee that no longer fits its list is
     * taken off: no screen would show the task, or the person could not see it.
     */
    placeAfter(user: number, found: Found, patch: TodoPatch) {
      const { owner, todo } = found;
      const parent = patch.parent_id ? parentFor(user, patch.parent_id, found) : undefined;
      let target: { owner: number; list_id: number | null } = { owner, list_id: todo.list_id };
      if (patch.list_id !== undefined && patch.list_id !== todo.list_id) {
        const keeper = patch.list_id === null ? user : lists.toWrite(user, patch.list_id).owner;
        target = { owner: keeper, list_id: patch.list_id };
      } else if (parent) {
        target = { owner: parent.owner, list_id: parent.todo.list_id };
      }
      const list = listOf(target.owner, target);
      if (parent && listOf(parent.owner, parent.todo) !== list) {
        throw new Refusal(400, "请先将任务移动到同一清单，再建立子任务层级");
      }

      const moved = list !== listOf(owner, todo);
      const fields: TodoPatch = { list_id: target.list_id };
      if (moved && patch.parent_id === undefined) fields.parent_id = null;

      const { section_id = todo.section_id, assignee_id = todo.assignee_id } = patch;
      if (section_id !== null && (moved || section_id !== todo.section_id)) {
        fields.section_id = sections.isIn(section_id, list) ? section_id : null;
      }
      if (assignee_id !== null && (moved || assignee_id !== todo.assignee_id)) {
        const reaches = lists.reach(assignee_id, list) !== undefined;
        if (!reaches && assignee_id !== todo.assignee_id) throw new Refusal(400, "负责人必须是清单成员");
        fields.assignee_id = reaches ? assignee_id : null;
      }
      return { owner: target.owner, list, moved, fields };
    },
    /** For what moves along with a parent. */
    fitAssignee: (todo: StoredTodo, list: number) =>
      todo.assignee_id !== null && lists.reach(todo.assignee_id, list) ? todo.assignee_id : null,
    placeForNew(user: number, wanted: TodoPatch) {
      const parent = wanted.parent_id ? parentFor(user, wanted.parent_id) : undefined;
      // A list that was deleted meanwhile must not cost the user the task.
      const reached = !parent && wanted.list_id ? lists.reach(user, wanted.list_id) : undefined;
      if (reached) lists.toWrite(user, reached.list.id);
      const { owner, role } = parent ?? reached ?? { owner: user, role: "owner" as const };
      const list = parent ? listOf(owner, parent.todo) : (reached?.list.id ?? lists.inboxOf(user).id);
      const parent_id = parent?.todo.id ?? null;
      if (wanted.assignee_id && !lists.reach(wanted.assignee_id, list)) {
        throw new Refusal(400, "负责人必须是清单成员");
      }

      const { section_id } = wanted;
      return {
        owner,
        role,
        fields: {
          sort_order: wanted.sort_order ?? orderOfNew(owner, parent_id),
          list_id: list,
          parent_id,
          section_id: section_id && sections.isIn(section_id, list) ? section_id : null,
        },
      };
    },
  };
}
