const storageKey = (userId: number, noteId: number) => `brenlow.notes.follow-up:${userId}:${noteId}`;

/** The follow-up that a user has begun to write on a note. */
export const readFollowUpDraft = (userId: number, noteId: number) =>
  localStorage.getItem(storageKey(userId, noteId)) ?? "";

export function writeFollowUpDraft(userId: number, noteId: number, text: string) {
  if (text) localStorage.setItem(storageKey(userId, noteId), text);
  else localStorage.removeItem(storageKey(userId, noteId));
}
