import type { CloudNote, CloudNotebook } from "common/cloud-notes";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

export interface StoredCloudNote extends Stored, Omit<CloudNote, "id" | "revision" | "body_loaded"> {}
const CLOUD_NOTE = defineKind<StoredCloudNote>("cloud_note");
export interface StoredNotebook extends Stored, Omit<CloudNotebook, "id" | "count"> {}
const NOTEBOOK = defineKind<StoredNotebook>("cloud_notebook");

export const DEFAULT_NOTEBOOK = "我的笔记";

export function createCloudNotes({ data, clock }: Backend) {
  const notes = data.collection(CLOUD_NOTE);
  const notebooks = data.collection(NOTEBOOK);

  return {
    notes,
    notebooks,
    /** Newest change first, without the trash. */
    list: (user: number) =>
      notes
        .list(user)
        .filter(({ deleted_at }) => !deleted_at)
        .sort((a, b) => Date.parse(b.updated_at) - Date.parse(a.updated_at) || b.id - a.id),
    /** Makes the notebook when there is none of this name. */
    create(user: number, fields: Pick<CloudNote, "title" | "content" | "content_html" | "notebook">) {
      const notebook = fields.notebook || DEFAULT_NOTEBOOK;
      if (!notebooks.list(user).some(({ name }) => name === notebook)) {
        notebooks.insert(user, { name: notebook, group_id: null });
      }
      const now = clock.now().toISOString();
      return notes.insert(user, {
        ...fields,
        notebook,
        tags: [],
        marked: false,
        daily_date: null,
        created_at: now,
        updated_at: now,
        deleted_at: null,
      });
    },
  };
}

export const showCloudNote = (note: StoredCloudNote): CloudNote => ({ ...note, body_loaded: true });
