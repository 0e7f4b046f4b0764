import { localStore } from "@/core/storage";

const storageKey = (userId: number, noteId: number) => `brenlow.notes.follow-up:${userId}:${noteId}`;

/** The follow-up that a user has begun to write on a note. */
export const readFollowUpDraft = (userId: number, noteId: number) =>
  localStore.read(storageKey(userId, noteId)) ?? "";

export const writeFollowUpDraft = (userId: number, noteId: number, text: string) =>
  localStore.write(storageKey(userId, noteId), text || null);
