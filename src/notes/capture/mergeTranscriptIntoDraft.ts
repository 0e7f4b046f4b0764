import { appendCapturedText, type QuickCaptureTranscript } from "@/core/host/quick-capture";
import { readQuickNoteDraft, writeQuickNoteDraft } from "../state/stored-draft";

type Transcript = Pick<QuickCaptureTranscript, "recognitionId" | "text">;

/**
 * Adds a transcript to what the composer holds now, unless an earlier visit has added it. Text and recognition id are
 * stored in one step, so that no reload loses or doubles it.
 */
export function mergeTranscriptIntoDraft(key: string, current: string, { recognitionId, text }: Transcript) {
  const draft = readQuickNoteDraft(key);
  if (draft.appliedRecognitionIds.includes(recognitionId)) return { text: current, applied: false };
  const merged = appendCapturedText(current, text);
  const appliedRecognitionIds = [...draft.appliedRecognitionIds, recognitionId];
  // The phone keeps its copy until it hears that the words are safe.
  if (!writeQuickNoteDraft(key, { ...draft, text: merged, appliedRecognitionIds }))
    throw new Error("The browser's storage is full");
  return { text: merged, applied: true };
}
