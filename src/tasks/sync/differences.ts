/*
 * Puts a conflict between a local change and the server's task into words. The change is first
 * narrowed to the fields that differ, then a table of fields supplies the name and wording of
 * each, and its order is the order on screen. The same wording function serves both sides, so they
 * can be compared directly.
 */
import { reminderLabel } from "common/reminder-codes";
import { splitCodes } from "common/task-codes";
import type { Todo, TodoList } from "common/tasks";
import { withoutEscapes } from "common/text";
import { dueLabel } from "../rules/dates";
import { listLabel } from "../rules/lists";
import { REPEAT_OPTIONS } from "../rules/options";
import { PRIORITY_STYLES } from "../rules/quadrants";
import { differingFields, type TodoPatch } from "../state/offline-ops";

/**
 * The task is partial because a patch holds only the fields it changes. An empty or missing result
 * is shown as "无".
 */
type Words = (todo: Partial<Todo>, lists: TodoList[]) => string | null | undefined;

/** What a person has to compare in a conflict: each field with its name and its value in words. */
const FIELDS: [field: keyof Todo, name: string, words: Words][] = [
  ["title", "标题", (todo) => todo.title],
  ["description", "描述", (todo) => withoutEscapes(todo.description ?? "")],
  ["local_description", "描述", (todo) => withoutEscapes(todo.local_description ?? "")],
  ["tags", "标签", (todo) => splitCodes(todo.tags).join("、")],
  ["start_date", "开始日期", (todo) => dueLabel(todo.start_date)],
  ["start_time", "开始时间", (todo) => todo.start_time],
  ["due_date", "日期", (todo) => dueLabel(todo.due_date)],
  ["due_time", "时间", (todo) => todo.due_time],
  ["reminder", "提醒", (todo) => splitCodes(todo.reminder).map(reminderLabel).join("、")],
  ["repeat_rule", "重复", (todo) => REPEAT_OPTIONS.find(({ value }) => value === todo.repeat_rule)?.label],
  ["priority", "优先级", (todo) => PRIORITY_STYLES[todo.priority ?? "none"].label],
  ["list_id", "清单", (todo, lists) => listLabel(lists, todo.list_id ?? null)],
  ["completed", "状态", (todo) => (todo.completed ? "已完成" : "未完成")],
  ["pinned", "置顶", (todo) => (todo.pinned ? "是" : "否")],
];

/** What a change made here and the server's task say differently. Without such a task, all that the change says. */
export function differencesBetween(patch: TodoPatch, current: Todo | undefined, lists: TodoList[]) {
  // If only the title differs, "B" here and "A" there, the result is one row with those two texts.
  // Without a server task `there` stays undefined, and PendingChange then leaves out the cloud
  // line. Differing fields that FIELDS does not list produce no row.
  const differing = current ? differingFields(current, patch) : patch;
  return FIELDS.filter(([field]) => field in differing).map(([, name, words]) => ({
    name,
    here: words(patch, lists) || "无",
    there: current && (words(current, lists) || "无"),
  }));
}
