import { parseJsonObject } from "common/json";
import { RECORD_COLORS } from "common/record-colors";
import { REPEAT_NAMES } from "common/repeat";
import type { RepeatRule } from "common/tasks";

export const REPEAT_OPTIONS = (Object.keys(REPEAT_NAMES) as RepeatRule[]).map((value) => ({
  value,
  label: REPEAT_NAMES[value],
}));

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

const DEFAULT_ROW_DETAILS: TodoRowDetails = {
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
