import type { TodoAttachment } from "common/tasks";
import { createNoteLinks } from "../cloud-notes/links";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import type { Entry } from "./activity";

export interface StoredAttachment extends Stored, Omit<TodoAttachment, "id"> {
  todo_id: number;
  type: string;
  /** The name of the file on disk. */
  stored: string;
}

/** Belongs to the account that linked its own note. */
export interface QuickNoteLink extends Stored {
  todo_id: number;
  note_id: number;
}

/** What hangs on a task and goes where it goes. */
export function createBelongings(backend: Backend) {
  const { data } = backend;
  const entries = data.collection<Entry>("todo_activity");
  const attachments = data.collection<StoredAttachment>("todo_attachment");
  const quickNotes = data.collection<QuickNoteLink>("todo_quick_note");
  const cloudNotes = createNoteLinks(backend);

  const idsOf = (records: readonly { id: number; todo_id: number }[], todo: number) =>
    records.filter(({ todo_id }) => todo_id === todo).map(({ id }) => id);

  return {
    attachments,
    quickNotes,
    give(owner: number, todo: number, newOwner: number) {
      for (const id of idsOf(entries.list(owner), todo)) entries.give(owner, id, newOwner);
      for (const id of idsOf(attachments.list(owner), todo)) attachments.give(owner, id, newOwner);
    },
    /** Gives the names of the files to delete from disk. */
    remove(owner: number, todo: number): string[] {
      for (const id of idsOf(entries.list(owner), todo)) entries.remove(owner, id);
      for (const user of quickNotes.owners()) {
        for (const id of idsOf(quickNotes.list(user), todo)) quickNotes.remove(user, id);
      }
      cloudNotes.forget("todo", todo);
      return attachments
        .list(owner)
        .filter(({ todo_id }) => todo_id === todo)
        .map(({ id, stored }) => {
          attachments.remove(owner, id);
          return stored;
        });
    },
  };
}
