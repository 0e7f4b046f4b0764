import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { isRecord, isText, parseJson } from "common/json";
import { newId } from "common/new-id";
import { localStore } from "@/core/storage";
import { snapshotOf } from "./snapshots";

/** What a draft was written on. */
export interface DraftBase {
  revision: number;
  notebook: string;
  /** Of that text, and of those sent since without an answer: the draft may replace these unasked, and no others. */
  fingerprints: string[];
}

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

const keysOf = (id: number) => ({
  pendingKey: `cloudNotePending:${id}`,
  conflictKey: `cloudNoteConflict:${id}`,
});

export function removeStoredDrafts(id: number) {
  const { pendingKey, conflictKey } = keysOf(id);
  for (const key of [pendingKey, conflictKey, ...localStore.keys(`${pendingKey}:`)]) localStore.remove(key);
}

/**
 * What the browser keeps of one note's unsaved text. Tabs share the storage, so a draft of another tab is never
 * overwritten or removed: it moves to a key of its own, where a later opening finds it.
 */
export function createStoredDraft(id: number) {
  const { pendingKey, conflictKey } = keysOf(id);
  const writer = newId();
  /** The entry that this tab wrote or took over. */
  let own: { text: string; asideKey: string } | undefined;
  const asideKeyOf = (draft: PendingDraft) => `${pendingKey}:${draft.writer ?? ""}`;

  function removeOwnAside() {
    if (own && localStore.read(own.asideKey) === own.text) localStore.remove(own.asideKey);
  }

  return {
    readPendingDraft(): { draft: CloudNoteSnapshot; base?: DraftBase } | null {
      for (const key of [pendingKey, ...localStore.keys(`${pendingKey}:`)]) {
        const text = localStore.read(key);
        const found = parseJson(text);
        if (text === null || !isSnapshot(found)) continue;
        own = { text, asideKey: asideKeyOf(found) };
        return {
          draft: { ...snapshotOf(found), content_html: isText(found.content_html) ? found.content_html : "" },
          base: Array.isArray(found.base?.fingerprints) ? found.base : undefined,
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
