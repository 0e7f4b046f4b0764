/** Records of the cloud notes as they travel between client and server. */
import type { NoteMarkdown } from "./notes";

/** The HTML form that older clients read. */
export type NoteRichHtml = string;

export interface CloudNote {
  id: number;
  title: string;
  /** The body as Markdown: the source of truth. */
  content: NoteMarkdown;
  /** The body as HTML, kept beside `content`. */
  content_html: NoteRichHtml;
  /** The latest HTML, where `content` was changed without one: it shows which signs are text. */
  last_html?: NoteRichHtml;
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

/** What a note is linked to. */
export interface CloudNoteLinkTarget {
  type: CloudNoteTargetType;
  target_id: number;
}

/** What the user edits of a note. */
export type CloudNoteSnapshot = Pick<CloudNote, "title" | "content" | "content_html" | "notebook" | "tags">;

export interface CloudNotebookGroup {
  id: number;
  name: string;
}

export interface CloudNoteTag {
  name: string;
  count: number;
}

/** All but `notes` covers everything outside the trash, whatever the filters. */
export interface CloudNoteListResponse {
  notes: CloudNote[];
  /** How many notes match, also beyond a `limit`. */
  total?: number;
  notebooks: CloudNotebook[];
  notebook_groups: CloudNotebookGroup[];
  tags: CloudNoteTag[];
  marked_count: number;
}

export type CloudNoteVersion = Pick<CloudNote, "id" | "created_at" | "notebook" | "title" | "content">;

export interface CloudNoteRelations {
  outgoing: CloudNote[];
  inbound: CloudNote[];
  related: CloudNote[];
}

export interface CloudNoteAttachment {
  id: number;
  original_name: string;
  mime_type: string | null;
  size: number;
}

/** How far a note has come on its way into knowledge preparation. */
export interface CloudNoteKnowledgeLink {
  knowledge_item_id: number;
  status: string;
  up_to_date: boolean;
  source_note_revision: number;
  current_note_revision: number;
  /** In the answer to a hand-off: this state was handed over already. */
  duplicate?: boolean;
  /** In the answer to a hand-off: an item that existed was brought up to date. */
  updated?: boolean;
}
