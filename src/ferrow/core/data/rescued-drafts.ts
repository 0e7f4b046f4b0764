import { isRecord } from "common/json";
import type { DraftSaveRequest } from "common/webmail";
import { toast } from "sonner";
import { localStore } from "@/core/storage";
import { rpcClient } from "../rpc";

/** A save that the server knows again, so that it may arrive twice. */
export type NumberedSave = DraftSaveRequest & Required<Pick<DraftSaveRequest, "writer">>;

const isSave = (value: unknown): value is NumberedSave => isRecord(value) && isRecord(value.writer);

let prefix = "";
let restoring: Promise<unknown> = Promise.resolve();

/** Keeps a save in this browser for the next start, since a page that goes hears no answer. False without room. */
export const rescueDraft = (save: NumberedSave) => localStore.writeJson(prefix + save.writer.key, save);

export const forgetRescued = (save: NumberedSave) => localStore.remove(prefix + save.writer.key);

async function restore(key: string, onRestored: () => void) {
  const save = localStore.readJson(key, isSave);
  const answer = save && (await rpcClient.drafts.create.mutate(save));
  localStore.remove(key);
  if (!answer || answer.outcome === "late") return;
  toast("Draft saved", { description: "The message you were writing is in your drafts." });
  onRestored();
}

/** Hands the server what this user's pages have left behind. What fails stays for the next start. */
export function restoreDrafts(userId: string, onRestored: () => void) {
  prefix = `ferrow-unsaved:${userId}:`;
  restoring = Promise.allSettled(localStore.keys(prefix).map((key) => restore(key, onRestored)));
}

export const whenDraftsRestored = () => restoring;
