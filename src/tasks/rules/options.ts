import { parseJsonObject } from "common/json";
import type { RepeatRule } from "common/tasks";

export const REPEAT_OPTIONS: { value: RepeatRule; label: string }[] = [
  { value: "", label: "不重复" },
  { value: "daily", label: "每天" },
  { value: "weekdays", label: "工作日" },
  { value: "weekly", label: "每周" },
  { value: "biweekly", label: "每两周" },
  { value: "monthly", label: "每月" },
  { value: "yearly", label: "每年" },
];

export const LIST_COLORS = [
  "#3b82f6",
  "#ef4444",
  "#10b981",
  "#f59e0b",
  "#8b5cf6",
  "#ec4899",
  "#06b6d4",
  "#84cc16",
  "#f97316",
  "#6366f1",
];

/** Long lists grow by this many rows. */
export const TODO_PAGE_SIZE = 120;

/** The deepest level at which a subtask may stand; top-level tasks stand at 0. */
export const MAX_TODO_DEPTH = 5;

/** What the end of a task's row shows. */
export interface TodoRowDetails {
  date: boolean;
  list: boolean;
  assignee: boolean;
  tags: boolean;
  subtasks: boolean;
}

export const DEFAULT_ROW_DETAILS: TodoRowDetails = {
  date: true,
  list: true,
  assignee: true,
  tags: true,
  subtasks: true,
};

export const parseRowDetails = (text: string): TodoRowDetails => ({
  ...DEFAULT_ROW_DETAILS,
  ...parseJsonObject(text),
});
