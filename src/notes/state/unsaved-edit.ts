import type { QuickNote } from "common/notes";
import { keep } from "../keep";

/** What a window's edit panel has not stored yet, so that neither a reload nor closing it loses anything. */
export interface UnsavedEdit {
  /** The note that the text started from. */
  note: QuickNote;
  text: string;
  /** Earlier texts that may have reached the server although no answer came. */
  unanswered: string[];
}

const storageKey = (userId: number) => `brenlow.notes.edit:${userId}`;

/** This window's own. A new window goes on with the last one of any window, which may have been closed since. */
export function readUnsavedEdit(userId: number): UnsavedEdit | null {
  const key = storageKey(userId);
  return JSON.parse(sessionStorage.getItem(key) ?? localStorage.getItem(key) ?? "null");
}

export function keepUnsavedEdit(userId: number, edit: UnsavedEdit) {
  const text = JSON.stringify(edit);
  for (const storage of [sessionStorage, localStorage]) keep(storage, storageKey(userId), text);
}

/** Leaves what another window has not stored yet. */
export function forgetUnsavedEdit(userId: number) {
  const key = storageKey(userId);
  if (localStorage.getItem(key) === sessionStorage.getItem(key)) localStorage.removeItem(key);
  sessionStorage.removeItem(key);
}
