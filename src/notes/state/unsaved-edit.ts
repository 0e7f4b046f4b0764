import { isRecord, isText } from "common/json";
import type { QuickNote } from "common/notes";
import { localStore, sessionStore } from "@/core/storage";

/** What a window's edit panel has not stored yet, so that neither a reload nor closing it loses anything. */
export interface UnsavedEdit {
  /** The note that the text started from. */
  note: QuickNote;
  text: string;
  /** Earlier texts that may have reached the server although no answer came. */
  unanswered: string[];
}

const isEdit = (value: unknown): value is UnsavedEdit =>
  isRecord(value) && isRecord(value.note) && isText(value.text) && Array.isArray(value.unanswered);

const storageKey = (userId: number) => `brenlow.notes.edit:${userId}`;

/** This window's own. A new window goes on with the last one of any window, which may have been closed since. */
export function readUnsavedEdit(userId: number): UnsavedEdit | null {
  const key = storageKey(userId);
  return sessionStore.readJson(key, isEdit) ?? localStore.readJson(key, isEdit);
}

export function keepUnsavedEdit(userId: number, edit: UnsavedEdit) {
  const text = JSON.stringify(edit);
  for (const storage of [sessionStore, localStore]) storage.write(storageKey(userId), text);
}

/** Leaves what another window has not stored yet. */
export function forgetUnsavedEdit(userId: number) {
  const key = storageKey(userId);
  if (localStore.read(key) === sessionStore.read(key)) localStore.remove(key);
  sessionStore.remove(key);
}
