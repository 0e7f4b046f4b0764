import type { TodoActivity } from "common/tasks";
import { createAccounts } from "../accounts";
import type { Backend } from "../core/backend";
import type { Bulky } from "../core/bulky";
import { defineBulkyKind } from "../core/kinds";
import type { StoredTodo, TodoFields } from "./records";

interface Entry extends Bulky, Omit<TodoActivity, "id" | "actor_name"> {
  actor_id: number;
}
export const ACTIVITY = defineBulkyKind<Entry>("todo_activity");

/** The detail panel saves at every pause: that is one change to whoever reads the log. */
const ONE_EDIT_MS = 10 * 60_000;

/** Kept with the account that keeps the task. */
export function createActivity(backend: Backend) {
  const entries = backend.data.bulky(ACTIVITY);
  const { nameOf } = createAccounts(backend);

  return {
    write(owner: number, todoId: number, actor: number, action: string, details: Entry["details"] = null) {
      const now = backend.clock.now();
      if (action === "updated") {
        const last = entries.last(owner, todoId);
        const continues =
          last?.action === "updated" &&
          last.actor_id === actor &&
          now.getTime() - Date.parse(last.created_at) < ONE_EDIT_MS;
        if (continues) {
          entries.update(owner, last.id, { created_at: now.toISOString() });
          return;
        }
      }
      entries.append(owner, todoId, { action, actor_id: actor, details, created_at: now.toISOString() });
    },
    of: (owner: number, todoId: number): TodoActivity[] =>
      entries
        .page(owner, todoId, { newestFirst: true })
        .map(({ id, action, actor_id, details, created_at }) => ({
          id,
          action,
          actor_name: action.startsWith("agent_") ? "Agent" : (nameOf(actor_id) ?? ""),
          details,
          created_at,
        })),
  };
}

const CONTENT = [
  "title",
  "description",
  "local_description",
  "importance",
  "urgency",
  "start_date",
  "start_time",
  "due_date",
  "due_time",
  "section_id",
  "repeat_rule",
  "repeat_end_date",
  "repeat_limit",
  "repeat_from_completion",
  "reminder",
  "location_name",
  "location_trigger",
  "tags",
  "pinned",
] as const satisfies (keyof TodoFields)[];

/** What a reader of the log would say happened between two states of a task. */
export function actionsBetween(before: StoredTodo, after: StoredTodo): string[] {
  const actions: string[] = [];
  if (CONTENT.some((key) => before[key] !== after[key])) actions.push("updated");
  if (before.list_id !== after.list_id) actions.push("moved");
  if (before.parent_id !== after.parent_id) actions.push(after.parent_id === null ? "promoted" : "nested");
  if (before.assignee_id !== after.assignee_id) actions.push("assigned");
  if (after.completed && !before.completed) actions.push("completed");
  else if (after.abandoned && !before.abandoned) actions.push("abandoned");
  else if ((before.completed && !after.completed) || (before.abandoned && !after.abandoned)) {
    actions.push("reopened");
  }
  return actions;
}
