import { isRecord, isText, parseJson } from "common/json";
import { localStore } from "@/core/storage";

/**
 * The composer's text as the browser keeps it, for each user under a key of their own. The recognition ids name the
 * phone transcripts that are already in it, so that none gets in twice.
 */
interface QuickNoteDraft {
  schema: "kelvadore.quick-note-draft.v1";
  text: string;
  appliedRecognitionIds: string[];
}

const SCHEMA = "kelvadore.quick-note-draft.v1";

export const draftKey = (userId: number) => `brenlow.notes.draft:${userId}`;

function isDraft(value: unknown): value is QuickNoteDraft {
  if (!isRecord(value)) return false;
  const { schema, text, appliedRecognitionIds: ids } = value;
  return schema === SCHEMA && isText(text) && Array.isArray(ids) && ids.every(isText);
}

/** What is no draft record is the text itself, as earlier versions kept it. */
export function parseQuickNoteDraft(stored: string): QuickNoteDraft {
  const value = parseJson(stored);
  return isDraft(value) ? value : { schema: SCHEMA, text: stored, appliedRecognitionIds: [] };
}

export const readQuickNoteDraft = (key: string) => parseQuickNoteDraft(localStore.read(key) ?? "");

export const readDraftText = (key: string) => readQuickNoteDraft(key).text;

/** False when the browser's storage refused it. */
export const writeQuickNoteDraft = (key: string, draft: QuickNoteDraft) => localStore.writeJson(key, draft);

export const writeDraftText = (key: string, text: string) =>
  writeQuickNoteDraft(key, { ...readQuickNoteDraft(key), text });
