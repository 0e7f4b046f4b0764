import { keep } from "../keep";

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
  if (typeof value !== "object" || value === null) return false;
  const { schema, text, appliedRecognitionIds: ids } = value as Partial<QuickNoteDraft>;
  return (
    schema === SCHEMA &&
    typeof text === "string" &&
    Array.isArray(ids) &&
    ids.every((id) => typeof id === "string")
  );
}

/** What is no draft record is the text itself, as earlier versions kept it. */
export function parseQuickNoteDraft(stored: string): QuickNoteDraft {
  try {
    const value: unknown = JSON.parse(stored);
    if (isDraft(value)) return value;
  } catch {
    // Plain text.
  }
  return { schema: SCHEMA, text: stored, appliedRecognitionIds: [] };
}

export const readQuickNoteDraft = (key: string) => parseQuickNoteDraft(localStorage.getItem(key) ?? "");

export const readDraftText = (key: string) => readQuickNoteDraft(key).text;

export function writeQuickNoteDraft(key: string, draft: QuickNoteDraft) {
  keep(localStorage, key, JSON.stringify(draft));
}

export const writeDraftText = (key: string, text: string) =>
  writeQuickNoteDraft(key, { ...readQuickNoteDraft(key), text });
