import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { ApiError, api } from "@/core/api";
import { createKeeper, createSaver } from "@/core/saving";
import { fingerprintOf, isNew, mergeSnapshots, sameCloudSnapshot, snapshotOf } from "./snapshots";
import type { CloudSaveStatus } from "./state";
import { createStoredDraft, type DraftBase } from "./stored-drafts";

const AUTOSAVE_MS = 750;
const SAVE_AGAIN_MS = 300;

interface EditListener {
  userId: number;
  maySend(): boolean;
  /** The server has made the new note: it has another id now. */
  onMade(note: CloudNote): void;
  /** Draft or status may be different now. */
  onChange(): void;
  onSaved(saved: CloudNote, before: CloudNoteSnapshot): void;
  onConflict(remote: CloudNote): void;
  /** The server reports a newer version, but does not send it. */
  onUnseenConflict(): void;
  onFailure(error: unknown): void;
}

const baseOf = (note: CloudNote): DraftBase => ({
  revision: note.revision,
  notebook: note.notebook,
  fingerprints: [fingerprintOf(note)],
});

/**
 * Whether the draft may take the place of this text unasked: only revision or notebook moved, or the text is this very
 * draft, or an earlier one whose answer was lost.
 */
export function mayReplace(note: CloudNote, draft: CloudNoteSnapshot, base: DraftBase) {
  const fingerprint = fingerprintOf(note);
  return base.fingerprints.includes(fingerprint) || fingerprint === fingerprintOf(draft);
}

/**
 * The writing of one note, from its opening until its text is on the server, also when another note is open by then.
 * The draft always knows what it was written on, and replaces nothing else without the user's choice.
 */
export function createNoteEdit(opened: CloudNote, listener: EditListener) {
  let { id } = opened;
  let storage = createStoredDraft(id, listener.userId);
  const saver = createSaver<boolean>(() => void save());
  let base = baseOf(opened);
  /** The draft that needs no saving; none while it is not known what the server holds. */
  let saved = isNew(id) ? null : snapshotOf(opened);
  let draft = snapshotOf(opened);
  let status: CloudSaveStatus = "已保存";
  /** The server's side of a conflict that waits for the user. */
  let remote: CloudNote | null = null;
  let isStored = true;
  let isDiscarded = false;

  const isUnsaved = () => !saved || !sameCloudSnapshot(saved, draft);

  const keeper = createKeeper(() => {
    if (isUnsaved() && !isDiscarded) isStored = storage.writePendingDraft(draft, base);
    else storage.removePendingDraft();
  });
  const store = keeper.storeNow;

  function show(next: CloudSaveStatus) {
    status = next;
    listener.onChange();
  }

  function settle() {
    store();
    show(isUnsaved() ? "未保存" : "已保存");
  }

  /** From now on the draft counts as written on this record. */
  function standOn(note: CloudNote) {
    if (draft.notebook === base.notebook && draft.notebook !== note.notebook)
      draft = { ...draft, notebook: note.notebook };
    base = baseOf(note);
    saved = snapshotOf(note);
    if (remote) storage.removeConflictRecord();
    remote = null;
  }

  /** The same where the record holds an own text. A page that was just left may still be sending the others. */
  function goOnFrom(note: CloudNote) {
    const { fingerprints } = base;
    standOn(note);
    base = { ...base, fingerprints: [...new Set([...fingerprints, ...base.fingerprints])] };
  }

  function replaceBy(note: CloudNote) {
    standOn(note);
    if (!sameCloudSnapshot(draft, note)) draft = snapshotOf(note);
    settle();
  }

  const isHarmless = (note: CloudNote) => mayReplace(note, draft, base);

  function becomeStored(note: CloudNote) {
    storage.removePendingDraft();
    id = note.id;
    storage = createStoredDraft(id, listener.userId);
    listener.onMade(note);
  }

  function enterConflict(note: CloudNote) {
    remote = note;
    saved = null;
    store();
    storage.writeConflictRecord({ local: draft, remote });
    show("版本冲突");
  }

  /** The server holds another text than the one that was sent. */
  function meet(note: CloudNote, before: CloudNoteSnapshot) {
    if (isHarmless(note)) {
      goOnFrom(note);
      if (!isUnsaved()) listener.onSaved(note, before);
      return send();
    }
    enterConflict(note);
    listener.onConflict(note);
    return false;
  }

  async function send(): Promise<boolean> {
    if (remote || isDiscarded || !listener.maySend()) return false;
    if (!isUnsaved()) {
      settle();
      return true;
    }
    const [sent, before] = [draft, saved ?? draft];
    const earlier = { base, saved };
    base = { ...base, fingerprints: [...new Set([...base.fingerprints, fingerprintOf(sent)])] };
    // Until the answer comes the server may hold either text: undoing the edit now is a change, too.
    saved = null;
    store();
    show("保存中…");
    try {
      const note = await (isNew(id)
        ? api.cloudNotes.create(sent, String(id))
        : api.cloudNotes.update(id, { ...sent, expected_revision: base.revision }));
      if (isNew(id)) {
        becomeStored(note);
        // Made by an earlier try whose answer was lost.
        if (fingerprintOf(note) !== fingerprintOf(sent)) return meet(note, before);
      }
      if (draft.notebook === sent.notebook && note.notebook !== sent.notebook)
        draft = { ...draft, notebook: note.notebook };
      base = baseOf(note);
      // Not the answer's text: a title that the server trimmed would be sent again for ever.
      saved = { ...sent, notebook: note.notebook };
      settle();
      if (isUnsaved() && !saver.isPausing()) saver.saveAfter(SAVE_AGAIN_MS);
      listener.onSaved(note, before);
      return true;
    } catch (error) {
      const refusal = error instanceof ApiError && error.status && error.status < 500 ? error : undefined;
      if (refusal) ({ base, saved } = earlier);
      if (refusal?.status !== 409) {
        store();
        show("保存失败");
        listener.onFailure(error);
        return false;
      }
      const current = refusal.current as CloudNote | undefined;
      if (!current || current.revision === base.revision) {
        store();
        show("版本冲突");
        listener.onUnseenConflict();
        return false;
      }
      return meet(current, before);
    }
  }

  /** True when the draft, as it was at the call or later, is on the server. */
  async function save() {
    keeper.flush();
    const isSaved = (await saver.inTurn(send)) ?? false;
    listener.onChange();
    return isSaved;
  }

  /** Takes up what an earlier visit left in the browser's storage. */
  function recover() {
    const pending = storage.readPendingDraft();
    if (!pending) return;
    ({ draft, base } = pending);
    // The page that has left it may be sending it just now.
    base = { ...base, fingerprints: [...new Set([...base.fingerprints, fingerprintOf(draft)])] };
    if (isNew(id)) return;
    const conflict = storage.readConflictRecord();
    if (base.revision > opened.revision) {
      // Another tab knew a later revision than this one: the server will say whether it still stands.
      saved = null;
    } else if (isHarmless(opened) || (base.revision === opened.revision && !conflict)) {
      goOnFrom(opened);
      storage.removeConflictRecord();
    } else return enterConflict(opened);
    settle();
  }

  return {
    id: () => id,
    recover,
    save,
    draft: () => draft,
    status: () => status,
    /** Nothing is left to send, and nothing is on its way. */
    isSettled: () => !isUnsaved() && !saver.isRunning(),
    /** Without a network there would be no way out of it, and there is nothing to lose. */
    isUntouchedNew: () => isNew(id) && sameCloudSnapshot(draft, opened),
    /** Closing the window now would lose text. */
    isOnlyInMemory: () => isUnsaved() && (!isStored || keeper.isWaiting()),
    whenIdle: saver.outcome,

    change(fields: Partial<CloudNoteSnapshot>) {
      draft = { ...draft, ...fields };
      keeper.storeAfterKey(draft.content.length + draft.content_html.length);
      if (!remote) saver.saveAfter(AUTOSAVE_MS);
      show(remote ? "版本冲突" : "未保存");
    },

    /** What the editor has made of a text that came without HTML. It goes along with the next save. */
    takeHtml(content_html: string) {
      if (!isUnsaved()) return;
      draft = { ...draft, content_html };
      store();
      listener.onChange();
    },

    /** A record that came by another way than a save. Unsaved text stays, and meets it when it is sent. */
    learn(note: CloudNote) {
      if (note.revision <= (remote ?? base).revision || saver.isRunning()) return;
      if (remote) enterConflict(note);
      else if (!isUnsaved()) replaceBy(note);
    },

    /** False without a conflict. Nothing is sent. */
    resolveConflict(choice: "local" | "remote" | "merge") {
      if (!remote) return false;
      if (choice === "remote") replaceBy(remote);
      else {
        if (choice === "merge") draft = mergeSnapshots(draft, remote);
        standOn(remote);
        settle();
      }
      return true;
    },

    /** For a note that went to the trash. */
    discard() {
      isDiscarded = true;
      saver.startOver();
      store();
    },
  };
}

export type NoteEdit = ReturnType<typeof createNoteEdit>;
