import type { Todo } from "common/tasks";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

type Shown = "id" | "revision" | "access_role" | "assignee_name" | "subtasks" | "pending_sync";

/** Kept with the account whose list the task is in, whoever made it. */
export interface StoredTodo extends Stored, Omit<Todo, Shown | "local_description"> {
  local_description: string | null;
  /** What the series says where only this occurrence was changed. */
  series: Partial<TodoFields> | null;
  /** The day of the month on which a monthly or yearly series began. */
  series_day: number | null;
  /** The next occurrence, once it has been made. Old records only say that it was. */
  continued: number | boolean;
  /** The task whose deletion took this one along. */
  trashed_with: number | null;
}
export const TODO = defineKind<StoredTodo>("todo");

export type TodoFields = Omit<StoredTodo, "id" | "revision">;

type KeptByServer = "series" | "series_day" | "continued" | "trashed_with" | "deleted_at";
export type TodoPatch = Partial<Omit<TodoFields, KeptByServer>>;

export const EMPTY_TODO: Omit<TodoFields, "title" | "created_at" | "updated_at"> = {
  description: null,
  local_description: null,
  priority: "none",
  importance: "low",
  urgency: "low",
  start_date: null,
  start_time: null,
  due_date: null,
  due_time: null,
  completed: false,
  completed_at: null,
  list_id: null,
  section_id: null,
  parent_id: null,
  sort_order: 0,
  repeat_rule: null,
  repeat_end_date: null,
  repeat_limit: null,
  repeat_index: 1,
  repeat_from_completion: false,
  reminder_time: null,
  reminder: null,
  location_name: null,
  location_lat: null,
  location_lng: null,
  location_radius: null,
  location_trigger: null,
  tags: null,
  assignee_id: null,
  pinned: false,
  abandoned: false,
  deleted_at: null,
  series: null,
  series_day: null,
  continued: false,
  trashed_with: null,
};

export interface StoredList extends Stored {
  name: string;
  color: string;
  folder_id: number | null;
  sort_order: number;
  inbox: boolean;
}
export const LIST = defineKind<StoredList>("todo_list");

/** A list that another account shares. Belongs to the member, who puts it in a place of their own. */
interface Membership extends Stored {
  list_id: number;
  role: "editor" | "viewer";
  folder_id: number | null;
  sort_order: number;
}
export const MEMBERSHIP = defineKind<Membership>("todo_list_member");
