import { newId } from "common/new-id";
import type { DraftSaveRequest, DraftWriter } from "common/webmail";
import { toast } from "sonner";
import { createSaver } from "@/core/saving";
import { forgetRescued, keepDraft, type NumberedSave, rescueDraft } from "../../core/data/rescued-drafts";
import { rpcCall, rpcClient } from "../../core/rpc";
import { hasArrived, serializeAwaited, serializeBegun } from "../files/attached-file";
import { RECIPIENT_FIELDS, type RecipientField } from "../rules/recipients";
import { type ComposerState, type ComposerStore, isEmpty } from "./composer-state";

const AUTOSAVE_MS = 3000;

export interface DraftHost {
  /** The mailbox, and for a reply its thread and threading. */
  place(): Omit<DraftSaveRequest, "id">;
  onSaved(draftId: string): void;
}

export interface DraftStart {
  message?: string;
  /** The time of the draft as it was read. */
  readAt?: number;
}

const isAiAtWork = ({ suggestion, isWritingBody, isWritingSubject }: ComposerState) =>
  suggestion !== undefined || isWritingBody || isWritingSubject;

/** With what is half typed: the server keeps it in the draft, and out of the mail. */
const recipientsText = (state: ComposerState, field: RecipientField) =>
  [...state[field], state.typed[field].trim()].filter(Boolean).join(", ");

/** Keeps one message in one draft on the server. */
export function createDraftSaver(
  store: ComposerStore,
  start: DraftStart,
  host: DraftHost,
  sendFailedFiles: () => void,
) {
  const { getState, setState } = store;
  const line = createSaver<void>(() => getState().isSending || save());
  /** The files that the draft holds. They are not carried again, since the server keeps what a save leaves out. */
  let storedFiles = getState().isChanged ? undefined : getState().attachments;
  const key = newId();
  let saveCount = 0;
  let hasToldFailure = false;
  let isEnded = false;
  let isLeft = false;
  let isHidden = false;
  /** What lies in this browser. */
  let kept: NumberedSave | undefined;

  /** Also a new mail that has no more than its head. That of a reply was filled in for the user. */
  function isWritten(state: ComposerState) {
    if (!isEmpty(state) || state.draftId) return true;
    if (host.place().replyToMessageId) return false;
    return Boolean(state.subject || RECIPIENT_FIELDS.some((field) => recipientsText(state, field)));
  }

  function isWorthSaving(state: ComposerState) {
    // By its draft the server knows a mail that is sent again, since the first answer was lost.
    if (state.isSending) return true;
    if (!isWritten(state)) return false;
    // Nobody can be asked any more: half a draft is better than none.
    if (isLeft) return true;
    if (isAiAtWork(state)) return false;
    if (isHidden) return true;
    if (state.to.length === 0 || !state.subject) return false;
    return Boolean(state.draftId) || state.body.html().trim() !== start.message?.trim();
  }

  const requestOf = (state: ComposerState): NumberedSave => ({
    threadId: null,
    ...host.place(),
    id: state.draftId ?? null,
    to: recipientsText(state, "to"),
    cc: recipientsText(state, "cc"),
    bcc: recipientsText(state, "bcc"),
    subject: state.subject,
    message: state.body.html(),
    fromEmail: state.fromEmail || null,
    compression: state.compression,
    writer: { key, number: ++saveCount, readAt: start.readAt },
  });

  const holdsFiles = ({ draftId, attachments }: ComposerState) =>
    Boolean(draftId) && attachments === storedFiles;

  /** The text waits for no file: what is still on its way goes with the save that follows its arrival. */
  const arrivedFiles = (state: ComposerState) =>
    holdsFiles(state) ? undefined : serializeBegun(state.attachments.filter(hasArrived));

  const awaitedFiles = (state: ComposerState) =>
    holdsFiles(state) ? [] : serializeAwaited(state.attachments);

  function forgetKept() {
    if (kept) forgetRescued(kept);
    kept = undefined;
  }

  /** A crash ends the page without a word, and half a mail has no draft on the server. */
  function keepHere(state: ComposerState, request: NumberedSave) {
    if (!isWritten(state)) return forgetKept();
    kept = request;
    keepDraft(request, awaitedFiles(state));
  }

  /** Typing on does not put the save off. */
  function saveSoon() {
    if (getState().isChanged && !isEnded && !line.isPausing()) line.saveAfter(AUTOSAVE_MS);
  }

  async function attempt(): Promise<void> {
    const state = getState();
    if (isEnded || !state.isChanged) return;
    const attachments = arrivedFiles(state);
    const request = { ...requestOf(state), attachments };
    keepHere(state, request);
    if (!isWorthSaving(state)) return;
    setState({ isChanged: false, saveStatus: "saving" });
    const lacksFiles = attachments !== undefined && attachments.length < state.attachments.length;
    if (lacksFiles) sendFailedFiles();
    try {
      const { id, outcome, isSent = false } = await rpcClient.drafts.create.mutate(request);
      if (outcome === "copied") toast("This draft was changed in another window. Both versions are kept.");
      // Made anew after a deletion it lacks the files that this save left out, and as a copy it has another window's.
      const hasOtherFiles = !attachments && id !== state.draftId;
      storedFiles = hasOtherFiles || lacksFiles ? undefined : state.attachments;
      hasToldFailure = false;
      if (!lacksFiles && kept === request) forgetKept();
      setState({
        draftId: id,
        saveStatus: "saved",
        isSent: isSent || getState().isSent,
        ...((hasOtherFiles || lacksFiles) && { isChanged: true }),
      });
      host.onSaved(id);
      if (hasOtherFiles) await attempt();
    } catch (error) {
      console.error("Failed to save draft", error);
      // The answer alone may have been lost, and the draft then holds the files of this save.
      if (state.attachments !== storedFiles) storedFiles = undefined;
      if (!hasToldFailure && !isEnded)
        toast.error("Failed to save draft", { description: (error as Error).message });
      hasToldFailure = true;
      setState({ isChanged: true, saveStatus: undefined });
      saveSoon();
    }
  }

  /** Waits for the save under way and goes on with its id. Never rejects: `isChanged` tells what is left. */
  function save() {
    const state = getState();
    // The page may end before the answer comes.
    if (line.isRunning() && state.isChanged && !isEnded)
      keepHere(state, { ...requestOf(state), attachments: arrivedFiles(state) });
    return line.inTurn(attempt);
  }

  /** A save under way goes down with the page, so it counts as not made. */
  const hasUnsavedWork = () =>
    !isEnded && isWritten(getState()) && (getState().isChanged || getState().saveStatus === "saving");

  store.subscribe((state, before) => {
    if (isAiAtWork(state) === isAiAtWork(before)) return;
    line.stopPause();
    saveSoon();
  });

  return {
    save,
    saveSoon,
    isWritten: () => isWritten(getState()),
    hasUnsavedWork,
    isOver: () => isLeft && !hasUnsavedWork(),
    hasLeft: () => isLeft,
    /** Whether the message was sent or given up. */
    hasEnded: () => isEnded,
    /** For the server to tell whether the draft holds more than this composer has seen. */
    writer: (): DraftWriter => ({ key, number: saveCount, readAt: start.readAt }),

    /** Whether the composer has gone from the screen. Failed saves are tried again all the same. */
    setLeft(value: boolean) {
      isLeft = value;
    },

    /** A phone may end a hidden page without a word, so this takes half a mail too. */
    async saveHidden() {
      isHidden = true;
      await save();
      isHidden = false;
    },

    saveWhileLeaving() {
      if (!hasUnsavedWork()) return;
      const state = getState();
      const post = (request: DraftSaveRequest) => rpcCall("drafts", "create", request).sendWhileLeaving();
      const certain = { ...requestOf(state), attachments: arrivedFiles(state) };
      post(certain);
      rescueDraft(certain, awaitedFiles(state));
      // The page around this one may still be sending the others, and the server waits for them.
      const attachments = serializeBegun(state.attachments);
      if (certain.attachments && certain.attachments.length < attachments.length)
        post({ ...requestOf(state), attachments });
    },

    /** The save that is owed, without its files. Whoever sends the mail keeps it from now on. */
    handOver() {
      forgetKept();
      return hasUnsavedWork() ? requestOf(getState()) : undefined;
    },

    /** The message was sent or given up: no save follows. Resolves when the one under way has ended. */
    end() {
      isEnded = true;
      forgetKept();
      line.stopPause();
      return line.outcome();
    },
  };
}
