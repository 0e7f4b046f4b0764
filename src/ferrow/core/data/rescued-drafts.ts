import { isRecord } from "common/json";
import type { DraftSaveRequest, SerializedAttachment } from "common/webmail";
import { toast } from "sonner";
import { holdKey, keysLeft, localStore, sessionStore } from "@/core/storage";
import { isComposeOpen, readAddressKey, setAddressKeys } from "../address";
import { pageUser } from "../page-user";
import { isRefusal, rpcClient } from "../rpc";

/** A save that the server knows again, so that it may arrive twice. */
export type NumberedSave = DraftSaveRequest & Required<Pick<DraftSaveRequest, "writer">>;

/** `awaited` are its files that had not reached the server. */
type RescuedSave = NumberedSave & { awaited?: SerializedAttachment[] };

const isSave = (value: unknown): value is RescuedSave => isRecord(value) && isRecord(value.writer);

const ownPrefix = () => `ferrow-unsaved:${pageUser()}:`;
const keyOf = ({ writer }: NumberedSave) => ownPrefix() + writer.key;
/** Holds the key of the save that this tab wrote last: after a reload it goes on with that mail, and with no other one's. */
const WRITTEN_HERE = "ferrow-written-here";

let restoring: Promise<unknown> = Promise.resolve();
/** Whether the page was reloaded over a new mail that had no draft yet: it goes on with the one that is restored. */
let isResuming = false;

/** Keeps a save in this browser for the next start, since a page that goes hears no answer. False without room. */
export function rescueDraft(save: NumberedSave, awaited: SerializedAttachment[] = []) {
  sessionStore.write(WRITTEN_HERE, keyOf(save));
  return localStore.writeJson(keyOf(save), { ...save, awaited });
}

/** The same for a mail that is still being written: until this page has gone, other tabs leave it alone. */
export function keepDraft(save: NumberedSave, awaited: SerializedAttachment[]) {
  void holdKey(keyOf(save));
  rescueDraft(save, awaited);
}

export const forgetRescued = (save: NumberedSave) => localStore.remove(keyOf(save));

/** After a day the server may no longer have the files. They must not hold back the text. */
async function send(save: NumberedSave) {
  try {
    return await rpcClient.drafts.create.mutate(save);
  } catch (error) {
    if (!isRefusal(error, 400) || !save.attachments) throw error;
    return rpcClient.drafts.create.mutate({ ...save, attachments: undefined });
  }
}

/** Stays until it was read: nothing else tells of a file that is gone. */
export const tellMissing = (files: Pick<File, "name">[], cause: string) =>
  toast.error(`${files.map(({ name }) => name).join(", ")} didn't reach your draft`, {
    description: `${cause} Please attach ${files.length === 1 ? "it" : "them"} again.`,
    duration: Number.POSITIVE_INFINITY,
    action: { label: "OK", onClick() {} },
  });

/** The page around a frame sends the frame's files to their end. Those that the server lacks went down with a page. */
async function addAwaited(save: NumberedSave, awaited: SerializedAttachment[]) {
  // Between this save and the next one, which may be another text.
  const writer = { ...save.writer, number: save.writer.number + 0.5 };
  const attachments = [...(save.attachments ?? []), ...awaited];
  try {
    await rpcClient.drafts.create.mutate({ ...save, writer, attachments });
  } catch (error) {
    if (isRefusal(error, 400)) tellMissing(awaited, "The page closed during the upload.");
  }
}

const isGone = (id: string) =>
  rpcClient.drafts.get.query({ id }).then(
    () => false,
    (error) => isRefusal(error, 404),
  );

async function restore(key: string, onRestored: () => void) {
  const rescued = localStore.readJson(key, isSave);
  if (!rescued) return localStore.remove(key);
  const { awaited = [], ...save } = rescued;
  const resumes = isResuming && key === sessionStore.read(WRITTEN_HERE);
  const answer = await send(save);
  localStore.remove(key);
  // In another mailbox a draft has another id. One that still stands was copied, and the copy may be another window's.
  const hasMoved = save.id && save.id !== answer.id && (await isGone(save.id));
  if (hasMoved && readAddressKey("draftId") === save.id) setAddressKeys({ draftId: answer.id });
  if (answer.outcome === "late") {
    // The page may have sent it once more as it went, with a file that had just arrived.
    if (resumes && !(await isGone(answer.id))) setAddressKeys({ draftId: answer.id });
    return;
  }
  if (resumes) setAddressKeys({ draftId: answer.id });
  else if (!readAddressKey("draftId") && !readAddressKey("mode"))
    toast("Draft saved", { description: "The message you were writing is in your drafts." });
  onRestored();
  if (awaited.length === 0) return;
  const adding = addAwaited(save, awaited).then(onRestored);
  // A composer that is about to open reads the draft as it will stay.
  if (isComposeOpen() || readAddressKey("draftId")) await adding;
}

async function restoreAll(onRestored: () => void) {
  const left = await keysLeft(ownPrefix());
  await Promise.allSettled(left.map((key) => restore(key, onRestored)));
}

/** Hands the server what this user's pages have left behind. What fails stays for the next start. */
export function restoreDrafts(onRestored: () => void) {
  const isLeft = localStore.keys(ownPrefix()).includes(sessionStore.read(WRITTEN_HERE) ?? "");
  isResuming = isLeft && isComposeOpen() && !readAddressKey("draftId");
  restoring = restoreAll(onRestored).then(() => {
    isResuming = false;
  });
}

export const whenDraftsRestored = () => restoring;

/** Whether the new mail in the address has a draft, or is about to get it back. */
export const hasDraftToOpen = () => isResuming || readAddressKey("draftId") !== null;
