import { toLocalDateText } from "common/days";
import { priorityOf } from "common/task-codes";
import type { Todo, TodoList } from "common/tasks";
import { type QuickAddParse, readTypedTask } from "common/typed-tasks/readTypedTask";
import { addDays } from "date-fns";

import { findInboxList } from "../rules/lists";
import type { TasksState } from "../state/state";

/** What quick add looks at besides the typed text. */
export type QuickAddContext = Pick<
  TasksState,
  | "smartView"
  | "selectedListId"
  | "lists"
  | "quickAddListId"
  | "quickAddImportance"
  | "quickAddUrgency"
  | "quickAddDate"
  | "quickAddDateSet"
  | "quickAddTags"
>;

export interface QuickAddDefaults {
  /** Tasks without a date are due today. */
  dateToday: boolean;
  reminder: string;
}

/** The list of a new task: that which is open, else the chosen one, else the inbox. */
export function quickAddTarget({
  selectedListId,
  quickAddListId,
  lists,
}: Pick<QuickAddContext, "selectedListId" | "quickAddListId" | "lists">): TodoList | undefined {
  const find = (id: number | null) => lists.find((list) => list.id === id);
  return find(selectedListId) ?? find(quickAddListId) ?? findInboxList(lists);
}

function dueDate(
  parsed: QuickAddParse | null,
  context: QuickAddContext,
  { dateToday }: QuickAddDefaults,
  now: Date,
): string | null {
  const { smartView, selectedListId, quickAddDate, quickAddDateSet } = context;
  const view = selectedListId === null ? smartView : null;
  if (parsed?.names_day) return parsed.due_date;
  // A time, repeat or reminder alone needs some day, but not one that was chosen against.
  if (quickAddDateSet && (quickAddDate || !parsed)) return quickAddDate || null;
  if (view === "tomorrow") return toLocalDateText(addDays(now, 1));
  if (parsed) return parsed.due_date;
  return view === "today" || dateToday ? toLocalDateText(now) : null;
}

/** The fields of the task that a typed line asks for. The title is empty when the line holds only hashtags. */
export function newTask(
  line: string,
  context: QuickAddContext,
  defaults: QuickAddDefaults,
  now = new Date(),
): Partial<Todo> {
  const { title, parsed, tags } = readTypedTask(line, now);
  const { quickAddImportance: importance, quickAddUrgency: urgency } = context;
  return {
    title,
    priority: priorityOf(importance, urgency),
    importance,
    urgency,
    due_date: dueDate(parsed, context, defaults, now),
    due_time: parsed?.due_time ?? null,
    repeat_rule: parsed?.repeat_rule ?? null,
    list_id: quickAddTarget(context)?.id ?? null,
    tags: [...new Set(["手动", ...context.quickAddTags, ...tags])].join(","),
    reminder: parsed?.reminder || defaults.reminder || null,
    abandoned: context.smartView === "abandoned" && context.selectedListId === null,
  };
}
