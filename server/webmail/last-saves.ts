import type { DraftWriter } from "common/webmail";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import type { Caller } from "./caller";

/** The last save of one composer. It outlives the draft, so that a late save does not bring a sent one back. */
interface LastSave extends Stored {
  key: string;
  number: number;
  draft: number;
  /** The draft's time after that save. */
  time: number;
}

export const LAST_SAVE = defineKind<LastSave>("webmail-last-save");

export const lastSaveOf = ({ backend, owner }: Caller, writer: DraftWriter) =>
  backend.data
    .collection(LAST_SAVE)
    .list(owner)
    .find(({ key }) => key === writer.key);

/** Whether a draft holds text that its composer has not seen. */
export function isOvertaken(caller: Caller, writer: DraftWriter, draft: number) {
  const seenAt = lastSaveOf(caller, writer)?.time ?? writer.readAt;
  const savedAt = caller.mail.drafts.find(caller.owner, draft)?.time;
  return seenAt !== undefined && savedAt !== undefined && savedAt !== seenAt;
}
