import type { Todo } from "common/tasks";
import { dueLabel } from "../rules/dates";
import { differingFields, type TodoPatch } from "../state/offline-ops";

/** What a person has to compare in a conflict, from the field to its name. */
const NAMES = {
  title: "标题",
  description: "描述",
  local_description: "描述",
  tags: "标签",
  start_date: "开始日期",
  start_time: "开始时间",
  due_date: "日期",
  due_time: "时间",
} satisfies Partial<Record<keyof Todo, string>>;

export interface Difference {
  name: string;
  here: string;
  there: string;
}

/** What a change made here and the server's task say differently. */
export function differencesBetween(patch: TodoPatch, current: Todo): Difference[] {
  const differing = differingFields(current, patch);
  return (Object.keys(NAMES) as (keyof typeof NAMES)[]).flatMap((field) => {
    if (!(field in differing)) return [];
    const text = (value: string | null | undefined) =>
      (field.endsWith("_date") ? dueLabel(value) : value) || "无";
    return [{ name: NAMES[field], here: text(patch[field]), there: text(current[field]) }];
  });
}
