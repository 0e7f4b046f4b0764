/** Records of the cloud notes as they travel between client and server. */

export interface CloudNote {
  id: number;
  title: string;
  /** The body as Markdown: the source of truth. */
  content: string;
  /** The body as HTML, kept beside `content`. */
  content_html: string;
  /** The notebook's name. */
  notebook: string;
  tags: string[];
  revision: number;
  marked: boolean;
  /** False on a summary whose body is incomplete. */
  body_loaded?: boolean;
  daily_date: string | null;
  created_at: string;
  updated_at: string;
  deleted_at: string | null;
}

export interface CloudNotebook {
  id: number;
  name: string;
  group_id: number | null;
  count: number;
}

export type CloudNoteOption = Pick<CloudNote, "id" | "title" | "content" | "notebook">;

export interface CloudNoteLinks {
  todos: { id: number; title: string; completed: boolean; due_date: string | null }[];
  events: { id: number; title: string; start_time: string; all_day: boolean; color: string }[];
}

export type CloudNoteTargetType = "todo" | "event";
