import { ApiError, api } from "@/core/api";
import { startPolling } from "@/core/async";
import type { Editing } from "./editing";
import type { Lists } from "./lists";
import type { Opening } from "./opening";
import type { Page } from "./page";

const POLL_MS = 3000;

/** Keeps the lists and the open note up with other devices. */
export function createPoll(page: Page, lists: Lists, editing: Editing, opening: Opening) {
  const { getState, toast } = page;
  let lastStateSignature: string | undefined;
  /** Apart from the list's, since a note with unsaved text has to catch up later. */
  let followed: string | undefined;
  const isQuiet = () => Date.now() < page.quietUntil;

  async function followOpenNote(signature: string) {
    const edit = editing.openEdit();
    const { currentNote, noteList, todayMode } = getState();
    if (!edit?.isSettled() || !currentNote || followed === `${currentNote.id}:${signature}`) return;
    const { id } = currentNote;
    const listed = todayMode ? undefined : noteList.find((note) => note.id === id);
    const isStillSettled = () => edit === editing.openEdit() && edit.isSettled();
    try {
      const note =
        listed && listed.revision <= currentNote.revision ? currentNote : await api.cloudNotes.get(id);
      if (!isStillSettled()) return;
      const draft = edit.draft();
      editing.learn(note);
      if (todayMode) lists.showChanged(note);
      if (edit.draft() !== draft) toast.info("已同步其他设备的最新修改");
      followed = `${id}:${signature}`;
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 404 && isStillSettled())) return;
      // Who has typed into it since has been told already.
      if (!getState().currentNote?.deleted_at) toast.info("这篇云笔记已在别处移入回收站");
      void opening.openCloudNote(null);
      lists.removeFromList(id);
    }
  }

  async function pollCloudNoteState() {
    if (isQuiet()) return;
    const { signature } = await api.cloudNotes.state();
    if (isQuiet()) return;
    if (signature !== lastStateSignature) {
      if (!(await lists.reloadQuietly())) return;
      lastStateSignature = signature;
    }
    await followOpenNote(signature);
  }

  return { pollCloudNoteState, start: () => startPolling({ everyMs: POLL_MS, ask: pollCloudNoteState }) };
}
