import { priorityOf, splitCodes } from "common/task-codes";
import type { Level, Priority, RepeatRule, Todo } from "common/tasks";

/** Whether a change of a repeating task is for this occurrence alone. */
export type TodoRepeatScope = "single" | "series";

/** A task as the panel edits it. Texts are empty where the record has nothing. */
export interface TodoDetailForm {
  title: string;
  description: string;
  importance: Level;
  urgency: Level;
  start_date: string;
  start_time: string;
  due_date: string;
  due_time: string;
  list_id: number | null;
  section_id: number | null;
  assignee_id: number | null;
  repeat_rule: RepeatRule;
  repeat_end_date: string;
  repeat_limit: string;
  repeat_from_completion: boolean;
  reminder: string;
  location_name: string;
  location_lat: number | "";
  location_lng: number | "";
  location_radius: number;
  location_trigger: string;
  tags: string;
}

/** What a save sends. */
export type TodoSavePayload = Pick<
  Todo,
  | "title"
  | "importance"
  | "urgency"
  | "start_date"
  | "start_time"
  | "due_date"
  | "due_time"
  | "list_id"
  | "section_id"
  | "assignee_id"
  | "repeat_rule"
  | "repeat_end_date"
  | "repeat_limit"
  | "repeat_from_completion"
  | "reminder"
  | "location_name"
  | "location_lat"
  | "location_lng"
  | "location_radius"
  | "location_trigger"
  | "tags"
> & {
  priority: Priority;
  description?: string | null;
  local_description?: string | null;
  repeat_scope?: TodoRepeatScope;
};

const DEFAULT_RADIUS = 200;

/** The description of such a task belongs to the other side; the user's own text stands beside it. */
export const isFromFeishu = (todo: Pick<Todo, "tags">) => splitCodes(todo.tags).includes("飞书");

export const formOf = (todo: Todo): TodoDetailForm => ({
  title: todo.title,
  description: (isFromFeishu(todo) ? todo.local_description : todo.description) ?? "",
  importance: todo.importance || "low",
  urgency: todo.urgency || "low",
  start_date: todo.start_date ?? "",
  start_time: todo.start_time ?? "",
  due_date: todo.due_date ?? "",
  // Older records hold midnight for a day without a time.
  due_time: todo.due_time === "00:00" ? "" : (todo.due_time ?? ""),
  list_id: todo.list_id,
  section_id: todo.section_id,
  assignee_id: todo.assignee_id,
  repeat_rule: todo.repeat_rule ?? "",
  repeat_end_date: todo.repeat_end_date ?? "",
  repeat_limit: `${todo.repeat_limit ?? ""}`,
  repeat_from_completion: todo.repeat_from_completion,
  reminder: todo.reminder ?? "",
  location_name: todo.location_name ?? "",
  location_lat: todo.location_lat ?? "",
  location_lng: todo.location_lng ?? "",
  location_radius: todo.location_radius || DEFAULT_RADIUS,
  location_trigger: todo.location_trigger ?? "",
  tags: todo.tags ?? "",
});

/** `todo` is the record that the form was filled from. */
export function payloadOf(form: TodoDetailForm, todo: Todo, scope: TodoRepeatScope): TodoSavePayload {
  const repeats = form.repeat_rule !== "";
  const hasPlace = form.location_trigger !== "";
  return {
    title: form.title.trim(),
    [isFromFeishu(todo) ? "local_description" : "description"]: form.description || null,
    importance: form.importance,
    urgency: form.urgency,
    priority: priorityOf(form.importance, form.urgency),
    start_date: form.start_date || null,
    start_time: form.start_time || null,
    due_date: form.due_date || null,
    due_time: form.due_time || null,
    list_id: form.list_id,
    section_id: form.section_id,
    assignee_id: form.assignee_id,
    repeat_rule: form.repeat_rule || null,
    repeat_end_date: (repeats && form.repeat_end_date) || null,
    repeat_limit: repeats && form.repeat_limit ? Number(form.repeat_limit) : null,
    repeat_from_completion: repeats && form.repeat_from_completion,
    reminder: form.reminder || null,
    location_name: hasPlace ? form.location_name.trim() || "指定位置" : null,
    location_lat: hasPlace && form.location_lat !== "" ? form.location_lat : null,
    location_lng: hasPlace && form.location_lng !== "" ? form.location_lng : null,
    location_radius: hasPlace ? form.location_radius : null,
    location_trigger: form.location_trigger || null,
    tags: form.tags || null,
    ...(todo.repeat_rule ? { repeat_scope: scope } : {}),
  };
}

/** The form as it comes back from the server after a save: without outer blanks and what no longer applies. */
export const formAfterSaving = (form: TodoDetailForm, todo: Todo): TodoDetailForm => {
  const { repeat_scope: _, ...fields } = payloadOf(form, todo, "single");
  return formOf({ ...todo, ...fields });
};
