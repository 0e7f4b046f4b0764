import { keep } from "../keep";

const storageKey = (userId: number, noteId: number) => `brenlow.notes.follow-up:${userId}:${noteId}`;

/** The follow-up that a user has begun to write on a note. */
export const readFollowUpDraft = (userId: number, noteId: number) =>
  localStorage.getItem(storageKey(userId, noteId)) ?? "";

export const writeFollowUpDraft = (userId: number, noteId: number, text: string) =>
  keep(localStorage, storageKey(userId, noteId), text);
