import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { messageOf } from "@/core/messageOf";
import { guardUnload, onPageHidden, sendLater, sendWhenOnline } from "@/core/saving";
import type { Lists } from "./lists";
import { createNoteEdit, type NoteEdit } from "./note-edit";
import type { Page } from "./page";
import { isNew, summaryOf } from "./snapshots";
import { removeStoredDrafts } from "./stored-drafts";

const QUIET_MS = 10_000;

/** The edits of the page: that of the open note, and those of closed notes that are not on the server yet. */
export function createEditing(page: Page, lists: Lists) {
  const { getState, setState, toast, fullNoteCache } = page;
  const edits = new Map<number, NoteEdit>();
  /** The ids that the server gave to new notes, by those that rows and menus may still name. */
  const madeIds = new Map<number, number>();
  const idNow = (id: number) => madeIds.get(id) ?? id;
  const isOpen = (id: number) => getState().currentNote?.id === id;
  const openEdit = () => edits.get(getState().currentNote?.id ?? 0);

  /** Takes in a full record from the server, and gives the newest one known. */
  function learn(note: CloudNote) {
    const known = fullNoteCache.get(note.id);
    const newest = known && known.revision >= note.revision ? known : note;
    fullNoteCache.set(note.id, newest);
    if (isOpen(note.id)) setState({ currentNote: newest });
    edits.get(note.id)?.learn(newest);
    return newest;
  }

  function editOf(note: CloudNote) {
    const { id } = note;
    const running = edits.get(id);
    if (running && !running.isSettled()) return running;
    const edit: NoteEdit = createNoteEdit(note, {
      userId: page.userId,
      maySend: page.isSignedIn,
      onMade(made) {
        madeIds.set(id, made.id);
        edits.delete(id);
        edits.set(made.id, edit);
        fullNoteCache.delete(id);
        if (isOpen(id)) setState({ currentNote: made });
        lists.changeList((notes) => [
          summaryOf(made),
          ...notes.filter((other) => other.id !== id && other.id !== made.id),
        ]);
      },
      onChange() {
        if (edit === openEdit()) setState({ draft: edit.draft(), cloudSaveStatus: edit.status() });
        else if (edits.get(edit.id()) === edit && edit.isSettled()) edits.delete(edit.id());
      },
      onSaved(saved, before) {
        if (saved.deleted_at && !fullNoteCache.get(saved.id)?.deleted_at)
          toast.info("这篇云笔记已在别处移入回收站，你的修改会保存在那里");
        lists.showChanged(learn(saved), before);
      },
      onConflict(remote) {
        learn(remote);
        toast.error("云端已有新版本：本地草稿和云端版本都已保留，请选择后再保存");
      },
      onUnseenConflict: () => toast.error("该文档已在其他端更新，你的内容仍保留在编辑器中"),
      onFailure(error) {
        if (sendLater("cloud-notes", error))
          toast.error(messageOf(error, isNew(edit.id()) ? "新建云笔记失败" : "自动保存失败"));
      },
    });
    edit.recover();
    edits.set(id, edit);
    return edit;
  }

  /** Saves the open note; false for any other id. True when its draft is on the server. */
  async function requestCloudSave(id = getState().currentNote?.id) {
    const edit = openEdit();
    return edit !== undefined && edit.id() === id && edit.save();
  }

  const saveIfEdited = async (id: number) => (await edits.get(idNow(id))?.save()) ?? true;

  /** The id under which the server has a note. It makes a new one first. */
  async function storedId(id: number) {
    if (isNew(idNow(id))) await saveIfEdited(id);
    if (isNew(idNow(id))) throw new Error("新笔记还没有保存到云端，请稍后再试");
    return idNow(id);
  }

  /** For a start, and when network or session are back. A conflict waits for its user all the same. */
  function sendUnsaved() {
    for (const edit of edits.values())
      if (!edit.isSettled() && edit.status() !== "版本冲突") void edit.save();
  }

  return {
    learn,
    editOf,
    openEdit,
    isOpen,
    idNow,
    editOfId: (id: number) => edits.get(id),
    /** True when no text of the note is left unsaved, whether it is open or not. */
    saveIfEdited,
    storedId,
    discard(id: number) {
      edits.get(id)?.discard();
      removeStoredDrafts(id);
      edits.delete(id);
      fullNoteCache.delete(id);
    },

    actions: {
      storedNoteId: storedId,
      requestCloudSave,
      sendUnsaved,
      /** With an id, a change that comes late for a note that is no longer open is left out. */
      changeCloudDraft(fields: Partial<CloudNoteSnapshot>, id?: number) {
        if (getState().trashMode || (id !== undefined && !isOpen(id))) return;
        page.quietUntil = Date.now() + QUIET_MS;
        openEdit()?.change(fields);
      },
      takeCloudHtml(html: string, id: number) {
        if (isOpen(id)) openEdit()?.takeHtml(html);
      },
      keepLocalVersion() {
        openEdit()?.resolveConflict("local");
        return requestCloudSave();
      },
      adoptRemoteVersion() {
        if (openEdit()?.resolveConflict("remote"))
          toast.success("已切换为云端版本；本地冲突草稿不再自动覆盖");
        else toast.error("未找到可恢复的云端冲突版本");
      },
      mergeConflictVersions() {
        if (openEdit()?.resolveConflict("merge")) toast.info("已保留两端不同段落，请确认冲突标记后保存");
        else toast.error("未找到可合并的冲突版本");
      },
      async leaveMobileEditor() {
        const edit = openEdit();
        if (edit && !(await edit.save()) && !edit.isUntouchedNew())
          toast.error("内容尚未保存，草稿已保留，请重试后返回");
        else if (edit === openEdit()) setState({ mobileEditorOpen: false });
      },
    },

    start() {
      const saveAll = () => {
        for (const edit of edits.values()) void edit.save();
      };
      sendWhenOnline("cloud-notes", sendUnsaved);
      const stopSaving = onPageHidden(saveAll);
      const stopGuarding = guardUnload(
        () =>
          getState().cloudSaveStatus !== "已保存" ||
          [...edits.values()].some((edit) => edit.isOnlyInMemory()),
      );
      return () => {
        stopSaving();
        stopGuarding();
        saveAll();
      };
    },
  };
}

export type Editing = ReturnType<typeof createEditing>;
