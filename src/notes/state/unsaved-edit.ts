import { isRecord, isText } from "common/json";
import type { QuickNote } from "common/notes";
import { localStore, sessionStore } from "@/core/storage";

/** What a window's edit panel has not stored yet, so that neither a reload nor closing it loses anything. */
export interface UnsavedEdit {
  /** The note that the text started from. */
  note: QuickNote;
  text: string;
  /** Fingerprints of earlier texts that may have reached the server although no answer came. */
  unanswered: string[];
}

const isEdit = (value: unknown): value is UnsavedEdit =>
  isRecord(value) && isRecord(value.note) && isText(value.text) && Array.isArray(value.unanswered);

/** Where a window keeps its own edit. Behind a colon and the note's id it lies for the windows after it. */
const ownKey = (userId: number) => `brenlow.notes.edit:${userId}`;
const sharedKey = (userId: number, noteId: number) => `${ownKey(userId)}:${noteId}`;

const readOwn = (userId: number) => sessionStore.readJson(ownKey(userId), isEdit);

/** This window's own edit, or else one of any window, which may have been closed since; of one note, when it is given. */
export function readUnsavedEdit(userId: number, noteId?: number): UnsavedEdit | null {
  const own = readOwn(userId);
  if (own && (noteId ?? own.note.id) === own.note.id) return own;
  const keys = noteId === undefined ? localStore.keys(`${ownKey(userId)}:`) : [sharedKey(userId, noteId)];
  for (const key of keys) {
    const edit = localStore.readJson(key, isEdit);
    if (edit) return edit;
  }
  return null;
}

export function keepUnsavedEdit(userId: number, edit: UnsavedEdit) {
  const text = JSON.stringify(edit);
  sessionStore.write(ownKey(userId), text);
  localStore.write(sharedKey(userId, edit.note.id), text);
}

/** Leaves what another window has not stored yet. */
export function forgetUnsavedEdit(userId: number) {
  const own = readOwn(userId);
  if (!own) return;
  const shared = sharedKey(userId, own.note.id);
  if (localStore.read(shared) === sessionStore.read(ownKey(userId))) localStore.remove(shared);
  sessionStore.remove(ownKey(userId));
}
