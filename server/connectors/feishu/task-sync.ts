import type { FeishuSyncStatus, FeishuTaskAutomation } from "common/connectors";
import type { Backend } from "../../core/backend";
import { defineKind } from "../../core/kinds";
import { createChanges, createTodos, createTrash } from "../../tasks";
import { createConnection } from "./connection";
import { changesBetween, isEmpty, type Link } from "./links";
import type { Outside, TaskFields } from "./service";

const LINK = defineKind<Link<TaskFields>>("feishu_task_link");

/** Both ways, field by field. Where both sides changed the same field, the user's edit here holds. */
export async function syncTasks(
  backend: Backend,
  user: number,
  { include_completed }: Pick<FeishuTaskAutomation, "include_completed">,
  signal: AbortSignal,
): Promise<FeishuSyncStatus> {
  const { data } = backend;
  const { locate } = createTodos(backend);
  const { create, change } = createChanges(backend);
  const links = data.collection(LINK);
  const counts = { created: 0, updated: 0, pushed: 0, skipped_access_denied: 0 };
  const toPush: { link: Link<TaskFields>; changes: Partial<TaskFields> }[] = [];

  /** Not a task that was deleted here, or moved to a list that the user may no longer write in. */
  function taskOf({ local_id }: Link<TaskFields>) {
    const found = locate(user, local_id);
    return found && !found.todo.deleted_at && found.role !== "viewer" ? found : undefined;
  }

  function bringIn({ id, fields }: Outside<TaskFields>) {
    // A skipped task gets no link, so a later run meets it as new again. The setting does not
    // touch tasks that are already linked.
    if (fields.completed && !include_completed) return;
    const found = create(user, { ...fields, tags: "飞书" });
    if (fields.completed) change(user, found, { completed: true });
    links.insert(user, { outside_id: id, local_id: found.todo.id, agreed: fields });
    counts.created++;
  }

  function merge(link: Link<TaskFields>, there: TaskFields) {
    const found = taskOf(link);
    if (!found) return;
    // With "A" agreed, "B" there and "C" here, the title becomes "C" and is pushed. Had it stayed
    // "A" here, "B" would be pulled in.
    const merged = { ...there, ...changesBetween(link.agreed, found.todo) };
    const { title, description, due_date, completed } = found.todo;
    const pulled = changesBetween({ title, description, due_date, completed }, merged);
    if (!isEmpty(pulled)) {
      change(user, found, pulled);
      counts.updated++;
    }
    // Only the values from there become `agreed` now. An edit made here joins them after its push,
    // so one that was refused is tried again on the next run.
    const current = isEmpty(changesBetween(link.agreed, there))
      ? link
      : links.update(user, link.id, { agreed: there });
    const changes = changesBetween(there, merged);
    if (!isEmpty(changes)) toPush.push({ link: current, changes });
  }

  /** What was deleted there goes to the trash, and stays ours if the user takes it out again. */
  function letGo(link: Link<TaskFields>) {
    links.remove(user, link.id);
    const found = taskOf(link);
    if (!found) return;
    createTrash(backend).put(user, found);
    counts.updated++;
  }

  const service = createConnection(backend).open(user, "tasks");
  const arrived = await service.tasks(user);
  signal.throwIfAborted();

  data.transaction(() => {
    const unmatched = new Map(links.list(user).map((link) => [link.outside_id, link]));
    for (const task of arrived) {
      const link = unmatched.get(task.id);
      unmatched.delete(task.id);
      if (link) merge(link, task.fields);
      else bringIn(task);
    }
    for (const link of unmatched.values()) letGo(link);
  });

  for (const { link, changes } of toPush) {
    const answer = await service.changeTask(user, link.outside_id, changes);
    // Stopping here leaves a change that arrived there but is not recorded. The next run finds
    // both sides equal and only moves `agreed` forward.
    signal.throwIfAborted();
    if (answer === "access_denied") {
      counts.skipped_access_denied++;
    } else {
      links.update(user, link.id, { agreed: { ...link.agreed, ...changes } });
      counts.pushed++;
    }
  }
  return counts;
}
