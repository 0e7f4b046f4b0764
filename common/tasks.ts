import { RECORD_COLORS } from "./record-colors";
import { INBOX_NAME } from "./task-codes";

/** Records of the task workspace as they travel between client and server. */

/** Of a task or an event. */
export const TITLE_LIMIT = 10_000;

/** Whether a list of this name is the inbox. Older accounts still hold theirs under its former name. */
export const isInboxName = (name: string) => name === INBOX_NAME || name === "收件箱";

export type Level = "high" | "low";
export type Priority = "high" | "medium" | "low" | "none";
export type QuadrantKey = `${Level}-${Level}`;
export type AccessRole = "owner" | "editor" | "viewer";
export type RepeatRule = "" | "daily" | "weekdays" | "weekly" | "biweekly" | "monthly" | "yearly";

export interface Todo {
  /** A negative id marks a task whose creation still waits in the offline queue. */
  id: number;
  title: string;
  description: string | null;
  priority: Priority;
  importance: Level;
  urgency: Level;
  start_date: string | null;
  start_time: string | null;
  due_date: string | null;
  due_time: string | null;
  completed: boolean;
  completed_at: string | null;
  list_id: number | null;
  section_id: number | null;
  parent_id: number | null;
  sort_order: number;
  repeat_rule: RepeatRule | null;
  repeat_end_date: string | null;
  repeat_limit: number | null;
  repeat_index: number;
  repeat_from_completion: boolean;
  reminder_time: string | null;
  /** Each a `TodoReminderCode`, with commas between. */
  reminder: string | null;
  location_name: string | null;
  location_lat: number | null;
  location_lng: number | null;
  location_radius: number | null;
  location_trigger: string | null;
  /** Comma-separated tag paths. */
  tags: string | null;
  assignee_id: number | null;
  assignee_name: string | null;
  pinned: boolean;
  abandoned: boolean;
  revision: number;
  deleted_at: string | null;
  created_at: string;
  updated_at: string;
  pending_sync?: boolean;
  access_role?: AccessRole;
  subtasks?: Todo[];
  local_description?: string | null;
}

/** The name of a list, and its tasks. A pair stands for that part of an earlier list. */
export type TodoNews = [name: string, ...(Todo | [from: number, to: number])[]];

export interface TodoList {
  id: number;
  name: string;
  color: string;
  folder_id: number | null;
  sort_order: number;
  access_role: AccessRole;
  owner_name: string;
  shared: boolean;
  total_todos: number;
  completed_todos: number;
}

export interface TodoListFolder {
  id: number;
  name: string;
  sort_order: number;
}

export interface TodoSection {
  id: number;
  list_id: number;
  name: string;
  sort_order: number;
}

export interface TodoTag {
  id: number;
  name: string;
  color: string;
  count: number;
  sort_order: number;
  depth?: number;
  display_name?: string;
}

export interface CalendarEvent {
  id: number;
  revision: number;
  title: string;
  description: string | null;
  start_time: string;
  end_time: string | null;
  all_day: boolean;
  color: string;
  completed: boolean;
  importance: Level;
  urgency: Level;
  repeat_rule: RepeatRule | null;
  external_source: string | null;
  created_at: string;
  updated_at: string;
  /** The series' own start, on occurrences made by the client; never sent back. */
  series_start_time?: string;
}

export const EVENT_DEFAULTS = {
  description: null,
  end_time: null,
  all_day: false,
  color: RECORD_COLORS[0],
  completed: false,
  importance: "low",
  urgency: "low",
  repeat_rule: null,
  external_source: null,
} as const satisfies Partial<CalendarEvent>;

export type TodoBatchAction = "complete" | "delete" | "move" | "setDate" | "setSection";

export interface TodoAttachment {
  id: number;
  original_name: string;
  size: number;
}

export interface TodoActivity {
  id: number;
  action: string;
  actor_name: string;
  /** Names the run where an agent made the change. */
  details: { run_id: string } | null;
  created_at: string;
}

/** Who reaches a list. The id is that of the account, which tasks name as `assignee_id`. */
export interface TodoListMember {
  id: number;
  name: string;
  role: AccessRole;
}
