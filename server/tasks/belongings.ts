import type { TodoAttachment } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import { defineTable } from "../core/tables";
import { ACTIVITY } from "./activity";

export interface StoredAttachment extends Stored, Omit<TodoAttachment, "id"> {
  todo_id: number;
  type: string;
  /** The name of the file on disk. */
  stored: string;
}
const ATTACHMENT = defineKind<StoredAttachment>("todo_attachment", { files: ({ stored }) => [stored] });

/** Belongs to the account that linked its own note. */
interface QuickNoteLink extends Stored {
  todo_id: number;
  note_id: number;
}
const QUICK_NOTE_LINK = defineKind<QuickNoteLink>("todo_quick_note");

/** For rooms whose records point at tasks: called in the transaction that deletes these for good. */
export const WHEN_TODOS_ERASED = defineTable<(backend: Backend, todos: ReadonlySet<number>) => void>();

/** What hangs on a task and goes where it goes. */
export function createBelongings(backend: Backend) {
  const { data } = backend;
  const entries = data.bulky(ACTIVITY);
  const attachments = data.collection(ATTACHMENT);
  const quickNotes = data.collection(QUICK_NOTE_LINK);

  const idsOf = (records: readonly { id: number; todo_id: number }[], todo: number) =>
    records.filter(({ todo_id }) => todo_id === todo).map(({ id }) => id);

  /** Takes off what points at the tasks, whoever owns it. */
  function unlink(todos: ReadonlySet<number>) {
    for (const user of quickNotes.owners()) {
      for (const { id, todo_id } of quickNotes.list(user))
        if (todos.has(todo_id)) quickNotes.remove(user, id);
    }
    for (const forget of WHEN_TODOS_ERASED.rows(backend)) forget(backend, todos);
  }

  return {
    attachments,
    quickNotes,
    unlink,
    give(owner: number, todo: number, newOwner: number) {
      entries.giveAll(owner, todo, newOwner);
      for (const id of idsOf(attachments.list(owner), todo)) attachments.give(owner, id, newOwner);
    },
    /** Gives the names of the files to delete from disk. */
    remove(owner: number, todo: number): string[] {
      entries.removeAll(owner, todo);
      unlink(new Set([todo]));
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
