import { TRPCClientError } from "@trpc/client";
import { isRecord } from "common/json";
import type { DraftSaveRequest } from "common/webmail";
import { toast } from "sonner";
import { localStore } from "@/core/storage";
import { isComposeOpen, readAddressKey, setAddressKeys } from "../address";
import { pageUser } from "../page-user";
import { rpcClient } from "../rpc";

/** A save that the server knows again, so that it may arrive twice. */
export type NumberedSave = DraftSaveRequest & Required<Pick<DraftSaveRequest, "writer">>;

const isSave = (value: unknown): value is NumberedSave => isRecord(value) && isRecord(value.writer);

const ownPrefix = () => `ferrow-unsaved:${pageUser()}:`;
const keyOf = ({ writer }: NumberedSave) => ownPrefix() + writer.key;

let restoring: Promise<unknown> = Promise.resolve();
/** Whether the page was reloaded over a new mail that had no draft yet: it goes on with the one that is restored. */
let isResuming = false;

/** Keeps a save in this browser for the next start, since a page that goes hears no answer. False without room. */
export const rescueDraft = (save: NumberedSave) => localStore.writeJson(keyOf(save), save);

export const forgetRescued = (save: NumberedSave) => localStore.remove(keyOf(save));

/** After a day the server may no longer have the files. They must not hold back the text. */
async function send(save: NumberedSave) {
  try {
    return await rpcClient.drafts.create.mutate(save);
  } catch (error) {
    const isRefused = error instanceof TRPCClientError && error.data?.httpStatus === 400;
    if (!isRefused || !save.attachments) throw error;
    return rpcClient.drafts.create.mutate({ ...save, attachments: undefined });
  }
}

async function restore(key: string, onRestored: () => void) {
  const save = localStore.readJson(key, isSave);
  const answer = save && (await send(save));
  localStore.remove(key);
  if (!answer || answer.outcome === "late") return;
  if (isResuming) setAddressKeys({ draftId: answer.id });
  else if (!readAddressKey("draftId") && !readAddressKey("mode"))
    toast("Draft saved", { description: "The message you were writing is in your drafts." });
  isResuming = false;
  onRestored();
}

/** Hands the server what this user's pages have left behind. What fails stays for the next start. */
export function restoreDrafts(onRestored: () => void) {
  const keys = localStore.keys(ownPrefix());
  isResuming = keys.length > 0 && isComposeOpen() && !readAddressKey("draftId");
  restoring = Promise.allSettled(keys.map((key) => restore(key, onRestored))).then(() => {
    isResuming = false;
  });
}

export const whenDraftsRestored = () => restoring;

/** Whether the new mail in the address has a draft, or is about to get it back. */
export const hasDraftToOpen = () => isResuming || readAddressKey("draftId") !== null;
