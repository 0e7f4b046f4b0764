import { isRecord, isText } from "common/json";
import type { QuickNote } from "common/notes";
import { type BrowserStore, localStore, sessionStore } from "@/core/storage";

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

/** This window's own edit, or else one of any window, which may have been closed since; of one note, when it is given. */
export function readUnsavedEdit(userId: number, noteId?: number): UnsavedEdit | null {
  const own = sessionStore.readJson(ownKey(userId), isEdit);
  if (own && (noteId ?? own.note.id) === own.note.id) return own;
  const keys = noteId === undefined ? localStore.keys(`${ownKey(userId)}:`) : [sharedKey(userId, noteId)];
  for (const key of keys) {
    const edit = localStore.readJson(key, isEdit);
    if (edit) return edit;
  }
  return null;
}

/** The edit of one page, which may be shown again before its last save has ended. */
export function createUnsavedEdit(userId: number) {
  const written = new Map<BrowserStore, { key: string; text: string }>();
  return {
    keep(edit: UnsavedEdit) {
      const text = JSON.stringify(edit);
      for (const [store, key] of [
        [sessionStore, ownKey(userId)],
        [localStore, sharedKey(userId, edit.note.id)],
      ] as const) {
        if (store.write(key, text)) written.set(store, { key, text });
      }
    },
    /** Leaves what another page or window has kept in its place since. */
    forget() {
      for (const [store, { key, text }] of written) if (store.read(key) === text) store.remove(key);
      written.clear();
    },
  };
}
