import { ApiError, api } from "@/core/api";
import { startPolling } from "@/core/async";
import type { Editing } from "./editing";
import { mayReplace } from "./note-edit";
import type { Page } from "./page";
import { createStoredDraft, leftNewNotes, storedDrafts } from "./stored-drafts";

const LOOK_MS = 3000;

interface LeftDraft {
  text: string;
  /** Set once there is nothing more to do here: it waits for the opening of its note, which may be gone. */
  verdict?: "conflict" | "gone";
}

/** Sends what earlier visits have left in the browser's storage, without anybody opening its notes. */
export function createLeftDrafts(page: Page, editing: Editing) {
  let drafts = new Map<number, LeftDraft>();

  async function send(id: number): Promise<LeftDraft["verdict"]> {
    const pending = createStoredDraft(id, page.userId).readPendingDraft();
    if (!pending || !page.isSignedIn()) return;
    try {
      const note = await api.cloudNotes.get(id);
      // Opened meanwhile, it has taken the draft over.
      if (editing.editOfId(id)) return;
      const { draft, base } = pending;
      if (base.revision < note.revision && !mayReplace(note, draft, base)) return "conflict";
      await editing.editOf(note).save();
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) return "gone";
      throw error;
    }
  }

  async function sendLeftDrafts() {
    const before = drafts;
    drafts = new Map();
    for (const [id, text] of storedDrafts()) {
      const known = before.get(id);
      drafts.set(id, known?.text === text ? known : { text });
    }
    for (const [id, draft] of drafts) {
      // A tab that is still being written in sends its draft itself, and sooner than at the next look.
      const isLeft = draft === before.get(id) && !editing.editOfId(id);
      if (isLeft && !draft.verdict) draft.verdict = await send(id);
    }
    const isConflicted = (id: number) => {
      const edit = editing.editOfId(id);
      return edit ? edit.status() === "版本冲突" : drafts.get(id)?.verdict === "conflict";
    };
    page.setState({ conflictedNotes: [...drafts.keys()].filter(isConflicted) });
    for (const note of await leftNewNotes(page.userId))
      if (!editing.editOfId(note.id)) void editing.editOf(note).save();
  }

  return {
    sendLeftDrafts,
    start() {
      void sendLeftDrafts();
      return startPolling({ everyMs: LOOK_MS, onReturn: false, ask: sendLeftDrafts });
    },
  };
}
