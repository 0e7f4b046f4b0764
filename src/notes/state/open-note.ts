/*
 * Opens, switches and closes the note in the panel, and guards what would be lost on the way.
 * Opening first asks whether the present note may go, then resets autosave, puts the new note into
 * the page state and either resumes an unsaved edit or reads the note again from the server. Links
 * and addresses end in the same opening step, so the same questions apply to them. While the page
 * is shown, listeners store waiting text when it is hidden and reread the note when the window
 * gets the focus.
 */
import type { QuickNote } from "common/notes";
import { api, fresh } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { guardLeaving, guardUnload, onPageHidden, sendWhenOnline } from "@/core/saving";
import type { Autosave } from "./autosave";
import type { Page } from "./page";
import type { StartData } from "./start-data";
import type { NotePanelMode } from "./state";
import { readUnsavedEdit } from "./unsaved-edit";

interface OpenNoteActions {
  /** Shows a note in its panel, "connections" unless told otherwise. Unsaved text is never dropped without a question. */
  openNote(note: QuickNote, mode?: NotePanelMode): void;
  openLinkedNote(noteId: number): Promise<void>;
  closeOpenNote(): void;
}

export function createOpenNote(page: Page, autosave: Autosave, { refreshCounts }: StartData) {
  const { getState, setState, toast, userId } = page;
  const surroundingLoads = createLatest();
  const linkLoads = createLatest();
  // The open note's tags as they were on opening, joined with commas. Leaving compares them with
  // the present ones to decide whether the tag counts need a refresh.
  let tagsBefore = "";

  const isBusy = () => getState().followUpBusy || getState().panelUploading;

  const mayDropFollowUp = (step: string) =>
    !getState().followUpAtRisk || window.confirm(`延伸记录尚未保存，确定放弃并${step}吗？`);

  /** Whether the open note may go; `step` says what for. */
  function mayLeave(step: "切换" | "关闭") {
    const { selectedNote, panelMode, saveStatus, conflict } = getState();
    if (!selectedNote || panelMode !== "edit") return mayDropFollowUp(step);
    // Autosave writes these status texts and they are compared literally here, so a change of
    // wording must be made in both places.
    if (saveStatus === "保存中…") {
      toast.info(`正在保存，请稍候再${step}`);
      return false;
    }
    const isUnsaved = saveStatus === "保存失败" || conflict !== null;
    return !isUnsaved || window.confirm(`当前修改尚未保存，确定放弃并${step}吗？`);
  }

  // Must run while the old note is still selected, since its tags are compared here. Resetting
  // autosave also forgets the stored unsaved edit.
  function leave() {
    const { selectedNote } = getState();
    if (selectedNote && selectedNote.tags.join() !== tagsBefore) refreshCounts();
    surroundingLoads.cancel();
    autosave.startOver();
  }

  async function loadSurroundings(noteId: number) {
    const isLatest = surroundingLoads.begin();
    try {
      const [related, versions] = await Promise.all([api.notes.related(noteId), api.notes.history(noteId)]);
      if (isLatest()) setState({ related, versions });
    } catch (error) {
      if (isLatest()) toast.error(messageOf(error, "随手记关联信息加载失败"));
    }
  }

  /** The text may be hours old: typing into it would meet what another device has written as a conflict. */
  function readAgain() {
    const { selectedNote } = getState();
    // A failed reread is ignored and the text at hand stays. An answer for a note that is no
    // longer open is dropped by takeNewer.
    if (selectedNote) fresh(() => api.notes.get(selectedNote.id)).then(autosave.takeNewer, () => {});
  }

  const actions: OpenNoteActions = {
    openNote(wanted, mode = "connections") {
      if (isBusy()) {
        toast.info("正在保存，请稍候再切换");
        return;
      }
      if (!mayLeave("切换")) return;
      // Has to be read before leave(), which makes autosave forget it.
      const unsaved = mode === "edit" ? readUnsavedEdit(userId, wanted.id) : null;
      // An unsaved edit brings the note it was based on. Its older revision is what lets the
      // server refuse the text if the note has changed since.
      const note = unsaved?.note ?? wanted;
      leave();
      tagsBefore = note.tags.join();
      setState({
        selectedNote: note,
        panelMode: mode,
        editorText: note.content,
        saveStatus: "",
        conflict: null,
        related: [],
        versions: [],
        phoneSearchOpen: false,
      });
      if (mode === "edit") loadSurroundings(note.id);
      // Comes after setState because resuming edits whichever note is selected.
      if (unsaved) autosave.resume(unsaved);
      else readAgain();
    },

    async openLinkedNote(noteId) {
      try {
        const loaded = getState().notes.find(({ id }) => id === noteId);
        actions.openNote(loaded ?? (await api.notes.get(noteId)));
      } catch (error) {
        toast.error(messageOf(error, "关联随手记不存在或无权查看"));
      }
    },

    closeOpenNote() {
      if (isBusy() || !mayLeave("关闭")) return;
      leave();
      setState({ selectedNote: null, editorText: "", conflict: null, saveStatus: "" });
    },
  };

  const isUploading = () => getState().uploading || getState().panelUploading;

  return {
    actions,

    /** Opens the note that the address asks for, unless the returned function is called before it has come. */
    followNoteLink(value: string | null) {
      const isWanted = linkLoads.begin();
      const id = Number(value);
      // A missing or empty value becomes 0 and fails the lower bound; "abc" becomes NaN and "1.5"
      // is no integer, so none of them sends a request.
      if (Number.isInteger(id) && id >= 1 && getState().selectedNote?.id !== id) {
        api.notes.get(id).then(
          (note) => {
            if (!isWanted()) return;
            if (note.deleted_at) {
              toast.error("引用的随手记已移入回收站");
              return;
            }
            setState({ view: "notes" });
            actions.openNote(note);
          },
          (error) => isWanted() && toast.error(messageOf(error, "引用的随手记不可用")),
        );
      }
      return linkLoads.cancel;
    },

    /** Goes on with what an earlier page had not stored. */
    startOpenNote() {
      const unsaved = readUnsavedEdit(userId);
      // In edit mode openNote reads the same unsaved edit again by the note's id and hands its
      // text to autosave.
      if (unsaved) actions.openNote(unsaved.note, "edit");
      const stops = [
        guardUnload(() => isUploading() || !autosave.isSaved() || getState().followUpAtRisk),
        guardLeaving("/notes", () => !isUploading() || window.confirm("图片仍在上传，确定放弃并离开吗？")),
        guardLeaving("/notes", () => mayDropFollowUp("离开")),
        onPageHidden(autosave.saveSoon),
      ];
      sendWhenOnline("notes", autosave.saveSoon);
      window.addEventListener("focus", readAgain);
      return () => {
        for (const stop of stops) stop();
        window.removeEventListener("focus", readAgain);
        // Leaving the route asks nothing about unsaved text, because it is sent here. During a
        // conflict nothing is sent and only the keeper is flushed.
        autosave.saveSoon();
      };
    },
  };
}
