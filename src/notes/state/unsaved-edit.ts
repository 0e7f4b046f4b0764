import type { QuickNote } from "common/notes";

/** What a window's edit panel has not stored yet, so that a reload loses nothing. */
export interface UnsavedEdit {
  /** The note that the text started from. */
  note: QuickNote;
  text: string;
  /** Earlier texts that may have reached the server although no answer came. */
  unanswered: string[];
}

const storageKey = (userId: number) => `brenlow.notes.edit:${userId}`;

export function readUnsavedEdit(userId: number): UnsavedEdit | null {
  return JSON.parse(sessionStorage.getItem(storageKey(userId)) ?? "null");
}

export const keepUnsavedEdit = (userId: number, edit: UnsavedEdit) =>
  sessionStorage.setItem(storageKey(userId), JSON.stringify(edit));

export const forgetUnsavedEdit = (userId: number) => sessionStorage.removeItem(storageKey(userId));
