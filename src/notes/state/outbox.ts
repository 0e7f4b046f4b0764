import { isRecord, isText, parseJsonList } from "common/json";
import type { QuickNote } from "common/notes";
import { localStore } from "@/core/storage";

/** A note on its way to the server. */
export interface Parcel {
  /** Under the same key the server makes the note only once. */
  key: string;
  /** The composer's text as it was, for the case that the note comes back. */
  draft: string;
  note: Pick<QuickNote, "content" | "tags" | "is_daily"> & { daily_date?: string };
}

const isParcel = (value: unknown): value is Parcel =>
  isRecord(value) && isText(value.key) && isRecord(value.note);

const outboxKey = (userId: number) => `brenlow.notes.outbox:${userId}`;

/** The notes that still wait for an answer, of all windows, also of closed ones. */
export const readOutbox = (userId: number): Parcel[] =>
  parseJsonList(localStore.read(outboxKey(userId))).filter(isParcel);

const writeOutbox = (userId: number, parcels: Parcel[]) =>
  localStore.writeJson(outboxKey(userId), parcels.length > 0 ? parcels : null);

export const addToOutbox = (userId: number, parcels: Parcel[]) =>
  writeOutbox(userId, [...readOutbox(userId), ...parcels]);

export const removeFromOutbox = (userId: number, parcels: Parcel[]) =>
  writeOutbox(
    userId,
    readOutbox(userId).filter((stored) => !parcels.some(({ key }) => key === stored.key)),
  );
