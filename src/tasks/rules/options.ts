import { parseJsonObject } from "common/json";
import { RECORD_COLORS } from "common/record-colors";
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

export const LIST_COLORS: readonly string[] = RECORD_COLORS;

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
