import type { QuickNote } from "common/notes";

/** A note on its way to the server. */
export interface Parcel {
  /** Under the same key the server makes the note only once. */
  key: string;
  /** The composer's text as it was, for the case that the note comes back. */
  draft: string;
  note: Pick<QuickNote, "content" | "tags" | "is_daily"> & { daily_date?: string };
}

const storageKey = (userId: number) => `brenlow.notes.outbox:${userId}`;

/** Notes that a closed page left behind without an answer. */
export function readOutbox(userId: number): Parcel[] {
  const stored = localStorage.getItem(storageKey(userId));
  return stored ? JSON.parse(stored) : [];
}

export function writeOutbox(userId: number, parcels: Parcel[]) {
  if (parcels.length > 0) localStorage.setItem(storageKey(userId), JSON.stringify(parcels));
  else localStorage.removeItem(storageKey(userId));
}
