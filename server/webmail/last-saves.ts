import { DAY_MS } from "common/days";
import type { DraftWriter } from "common/webmail";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import type { Caller } from "./caller";

const REMEMBERED_MS = 30 * DAY_MS;

/** The last save of one composer. It outlives the draft, so that a late save does not bring a sent one back. */
interface LastSave extends Stored {
  key: string;
  number: number;
  draft: number;
  /** The draft's time after that save, or the mail's. */
  time: number;
  /** Whether a mail has gone out from the draft, or from the one that it goes on from. */
  isSent?: boolean;
}

const LAST_SAVE = defineKind<LastSave>("webmail-last-save");

const savesOf = ({ backend, owner }: Caller) => backend.data.collection(LAST_SAVE).list(owner);

export const lastSaveOf = (caller: Caller, writer: DraftWriter) =>
  savesOf(caller).find(({ key }) => key === writer.key);

export function keepLastSave({ backend, owner }: Caller, save: Omit<LastSave, keyof Stored>) {
  const saves = backend.data.collection(LAST_SAVE);
  const oldest = backend.clock.now().getTime() - REMEMBERED_MS;
  backend.data.transaction(() => {
    for (const { id, key, time } of [...saves.list(owner)])
      if (key === save.key || time < oldest) saves.remove(owner, id);
    saves.insert(owner, save);
  });
}

/** Whether a draft holds text that its composer has not seen. */
export function isOvertaken(caller: Caller, writer: DraftWriter, draft: number) {
  const seenAt = lastSaveOf(caller, writer)?.time ?? writer.readAt;
  const savedAt = caller.mail.drafts.find(caller.owner, draft)?.time;
  return seenAt !== undefined && savedAt !== undefined && savedAt !== seenAt;
}

/** Whether this mail has gone out already, from whichever window. A draft that was never stored is 0. */
export const isSent = (caller: Caller, draft: number, writer?: DraftWriter) =>
  savesOf(caller).some(
    (save) => save.isSent && ((draft !== 0 && save.draft === draft) || save.key === writer?.key),
  );
