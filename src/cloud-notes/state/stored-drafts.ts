import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { isRecord, isText, parseJson } from "common/json";
import { newId } from "common/new-id";
import { holdKey, keysLeft, localStore, TYPED } from "@/core/storage";
import { isNew, newNote, snapshotOf } from "./snapshots";

/** What a draft was written on. */
export interface DraftBase {
  revision: number;
  notebook: string;
  /** Of that text, and of those sent since without an answer: the draft may replace these unasked, and no others. */
  fingerprints: string[];
}

const UNKNOWN_BASE: DraftBase = { revision: 0, notebook: "", fingerprints: [] };

interface PendingDraft extends CloudNoteSnapshot {
  base?: DraftBase;
  writer?: string;
}

export interface CloudNoteConflict {
  local: CloudNoteSnapshot;
  remote: CloudNote;
}

const isSnapshot = (value: unknown): value is PendingDraft =>
  isRecord(value) && [value.title, value.content, value.notebook].every(isText) && Array.isArray(value.tags);

const PENDING = "cloudNotePending:";

const keysOf = (id: number) => ({ pendingKey: `${PENDING}${id}`, conflictKey: `cloudNoteConflict:${id}` });

/** Where the drafts of new notes lie. The tab that writes one holds its key. */
const newNotesKey = (userId: number) => `${TYPED}${userId}:cloud-note:`;

/** The notes of which an earlier page left only the draft. One that another tab is still writing is left to it. */
export async function leftNewNotes(userId: number) {
  const prefix = newNotesKey(userId);
  const ids = (await keysLeft(prefix)).map((key) => Number.parseInt(key.slice(prefix.length), 10));
  return [...new Set(ids)].map((id) => newNote({}, id));
}

/** What all tabs, also closed ones, have not sent yet: by note, as a text that changes with the draft. */
export function storedDrafts() {
  const drafts = new Map<number, string>();
  for (const key of localStore.keys(PENDING)) {
    const id = Number.parseInt(key.slice(PENDING.length), 10);
    drafts.set(id, `${drafts.get(id) ?? ""}${localStore.read(key)}`);
  }
  return drafts;
}

export function removeStoredDrafts(id: number) {
  const { pendingKey, conflictKey } = keysOf(id);
  for (const key of [pendingKey, conflictKey, ...localStore.keys(`${pendingKey}:`)]) localStore.remove(key);
}

/**
 * What the browser keeps of one note's unsaved text. Tabs share the storage, so a draft of another tab is never
 * overwritten or removed: it moves to a key of its own, where a later opening finds it.
 */
export function createStoredDraft(id: number, userId: number) {
  const { conflictKey } = keysOf(id);
  const pendingKey = isNew(id) ? `${newNotesKey(userId)}${id}` : keysOf(id).pendingKey;
  if (isNew(id)) void holdKey(pendingKey);
  const writer = newId();
  /** The entry that this tab wrote or took over. */
  let own: { text: string; asideKey: string } | undefined;
  const asideKeyOf = (draft: PendingDraft) => `${pendingKey}:${draft.writer ?? ""}`;

  function removeOwnAside() {
    if (own && localStore.read(own.asideKey) === own.text) localStore.remove(own.asideKey);
  }

  return {
    readPendingDraft(): { draft: CloudNoteSnapshot; base: DraftBase } | null {
      for (const key of [pendingKey, ...localStore.keys(`${pendingKey}:`)]) {
        const text = localStore.read(key);
        const found = parseJson(text);
        if (text === null || !isSnapshot(found)) continue;
        own = { text, asideKey: asideKeyOf(found) };
        return {
          draft: { ...snapshotOf(found), content_html: isText(found.content_html) ? found.content_html : "" },
          base: Array.isArray(found.base?.fingerprints) ? found.base : UNKNOWN_BASE,
        };
      }
      return null;
    },

    /** False when the storage took nothing. */
    writePendingDraft(draft: CloudNoteSnapshot, base: DraftBase) {
      const present = localStore.read(pendingKey);
      const foreign = present === own?.text ? null : parseJson(present);
      if (isSnapshot(foreign) && !localStore.write(asideKeyOf(foreign), present)) return false;
      const entry = { ...draft, base, writer };
      const text = JSON.stringify(entry);
      if (!localStore.write(pendingKey, text)) return false;
      removeOwnAside();
      own = { text, asideKey: asideKeyOf(entry) };
      return true;
    },

    removePendingDraft() {
      if (own && localStore.read(pendingKey) === own.text) localStore.remove(pendingKey);
      removeOwnAside();
      own = undefined;
    },

    readConflictRecord: () =>
      localStore.readJson(
        conflictKey,
        (value): value is CloudNoteConflict =>
          isRecord(value) &&
          isSnapshot(value.local) &&
          isSnapshot(value.remote) &&
          "id" in value.remote &&
          value.remote.id === id,
      ),
    writeConflictRecord: (conflict: CloudNoteConflict) => localStore.writeJson(conflictKey, conflict),
    removeConflictRecord: () => localStore.remove(conflictKey),
  };
}
