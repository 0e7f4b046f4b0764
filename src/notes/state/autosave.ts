import { extractNoteTags } from "common/note-tags";
import type { QuickNote, QuickNoteVersion } from "common/notes";
import { ApiError, api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { createKeeper, createSaver, fingerprint, type SaveWork, sendLater } from "@/core/saving";
import type { Page } from "./page";
import type { StreamService } from "./stream";
import { createUnsavedEdit, type UnsavedEdit } from "./unsaved-edit";

const PAUSE_MS = 650;
const NEXT_MS = 80;

/** The edit panel's text and time store themselves. */
interface EditActions {
  editOpenNote(text: string): void;
  /** Takes the value of a date-time field, "YYYY-MM-DDTHH:MM". */
  changeNoteTime(value: string): void;
  /** The two ways out of a conflict. */
  useServerVersion(): void;
  keepLocalVersion(): Promise<void>;
  /** Asks first. What is not stored yet is stored before, so that the history has it. */
  restoreNoteVersion(version: QuickNoteVersion): Promise<void>;
}

const minuteOf = ({ created_at }: QuickNote) => created_at.slice(0, 16);

/** The server's note where it refused a change for a newer revision. */
const newerNote = (error: unknown) =>
  error instanceof ApiError && error.status === 409 ? (error.current as QuickNote | undefined) : undefined;

export function createAutosave(page: Page, stream: StreamService) {
  const { getState, setState, toast, userId } = page;
  /** Makes the only requests that may change the open note. Each says whether it succeeded. */
  const saver = createSaver<boolean>(save);
  let pendingTime: string | null = null;
  /** Fingerprints of the texts sent since the last answer. They may have arrived all the same. */
  let unanswered: string[] = [];
  const unsaved = createUnsavedEdit(userId);
  const keeper = createKeeper(() => {
    const { selectedNote: note, editorText: text } = getState();
    if (note && !isSaved()) unsaved.keep({ note, text, unanswered });
    else unsaved.forget();
  });

  function startOver() {
    saver.startOver();
    pendingTime = null;
    unanswered = [];
    unsaved.forget();
  }

  function isSaved() {
    const { selectedNote, editorText } = getState();
    return pendingTime === null && (!selectedNote || isStoredText(editorText, selectedNote));
  }

  /** A text changed back after a request without an answer must be sent too: the server may hold the other one. */
  const isStoredText = (text: string, note: QuickNote) => text === note.content && unanswered.length === 0;

  const isThrownAway = (note: QuickNote) => note.deleted_at && !getState().selectedNote?.deleted_at;

  function take(note: QuickNote, editorText = getState().editorText, isReread = false) {
    if (isThrownAway(note)) toast.info("这条随手记已在别处移入回收站，你的修改会保存在那里");
    unanswered = [];
    setState({ selectedNote: note, editorText, isReread });
    stream.replaceInStream(note);
    keeper.storeNow();
  }

  /** What comes after the open note was replaced changes nothing any more. */
  const reporting =
    (work: SaveWork<void>, onFailure: (error: unknown) => void): SaveWork<boolean> =>
    async (isCurrent) => {
      try {
        await work(isCurrent);
      } catch (error) {
        if (isCurrent()) onFailure(error);
        return false;
      }
      if (isCurrent() && !isSaved() && !saver.hasNext()) saver.saveAfter(NEXT_MS);
      return isCurrent();
    };

  const run = (...steps: Parameters<typeof reporting>) => saver.inTurn(reporting(...steps));

  function sendText(note: QuickNote, content: string) {
    unanswered.push(fingerprint(content));
    return api.notes.update(note.id, {
      content,
      tags: extractNoteTags(content),
      expected_revision: note.revision,
    });
  }

  async function storeTime(note: QuickNote, isCurrent: () => boolean) {
    const time = pendingTime;
    pendingTime = null;
    if (time === null || time === minuteOf(note)) return;
    try {
      const saved = await api.notes.update(note.id, { created_at: time, expected_revision: note.revision });
      if (isCurrent()) take(saved);
    } catch (error) {
      if (isCurrent()) pendingTime ??= time;
      throw error;
    }
  }

  async function store(isCurrent: () => boolean) {
    const { selectedNote, editorText: text } = getState();
    let note = selectedNote;
    if (!note) return;
    if (!isStoredText(text, note)) {
      note = await sendText(note, text);
      if (!isCurrent()) return;
      take(note);
    }
    await storeTime(note, isCurrent);
    if (!isCurrent() || !isSaved()) return;
    setState({ saveStatus: "已自动保存" });
    const versions = await api.notes.history(note.id);
    if (isCurrent()) setState({ versions });
  }

  function saveFailed(error: unknown) {
    const server = newerNote(error);
    const { editorText: local } = getState();
    if (server && [...unanswered, fingerprint(local)].includes(fingerprint(server.content))) {
      // A page that was just left may still be sending the others.
      const onTheirWay = unanswered;
      take(server);
      unanswered = onTheirWay;
      keeper.storeNow();
      saver.saveAfter(0);
    } else if (server) {
      setState({ conflict: { server, local }, saveStatus: "检测到编辑冲突" });
    } else {
      setState({ saveStatus: "保存失败" });
      if (sendLater("notes", error)) toast.error(messageOf(error, "自动保存失败，内容仍保留在编辑框"));
    }
  }

  async function saveChanges(isCurrent: () => boolean) {
    if (!getState().selectedNote || !page.isSignedIn()) return false;
    if (!isSaved()) return reporting(store, saveFailed)(isCurrent);
    keeper.storeNow();
    setState({ saveStatus: "已自动保存" });
    return true;
  }

  function save() {
    return saver.inTurn(saveChanges);
  }

  /** False when something could not be stored. */
  async function saveAll() {
    while (saver.isRunning() || !isSaved())
      if (!(await (saver.isRunning() ? saver.outcome() : save()))) return false;
    return true;
  }

  async function refreshVersions(noteId: number, isCurrent: () => boolean) {
    const versions = await api.notes.history(noteId).catch(() => null);
    if (versions && isCurrent()) setState({ versions });
  }

  const actions: EditActions = {
    editOpenNote(text) {
      const { selectedNote: note } = getState();
      if (!note) return;
      setState({ editorText: text, isReread: false, saveStatus: "保存中…", conflict: null });
      keeper.storeAfterKey(note.content.length + text.length);
      saver.saveAfter(PAUSE_MS);
    },

    changeNoteTime(value) {
      const { selectedNote: note } = getState();
      if (!value || !note) return;
      const time = value.replace("T", " ").slice(0, 16);
      // A save under way may be storing another one.
      const isStored = time === minuteOf(note) && !saver.isRunning();
      if (isStored && pendingTime === null) return;
      pendingTime = isStored ? null : time;
      setState({ saveStatus: "保存中…", conflict: null });
      saver.saveAfter(0);
    },

    useServerVersion() {
      const { conflict } = getState();
      if (!conflict) return;
      startOver();
      take(conflict.server, conflict.server.content);
      setState({ conflict: null, saveStatus: "已加载服务器版本" });
    },

    async keepLocalVersion() {
      const { conflict } = getState();
      if (!conflict || saver.isRunning()) return;
      const { server, local } = conflict;
      setState({ saveStatus: "正在保留本地版本…" });
      await run(
        async (isCurrent) => {
          const note = await sendText(server, local);
          if (!isCurrent()) return;
          take(note);
          if (getState().editorText === local) setState({ conflict: null, saveStatus: "已保留本地版本" });
          await refreshVersions(note.id, isCurrent);
        },
        (error) => {
          const conflict = { server: newerNote(error) ?? server, local: getState().editorText };
          setState({ conflict, saveStatus: "冲突仍未解决" });
          toast.error(messageOf(error, "保留本地版本失败"));
        },
      );
    },

    async restoreNoteVersion(version) {
      const { selectedNote } = getState();
      if (!selectedNote || !window.confirm("恢复到这个版本？当前内容仍会保留在历史记录。")) return;
      if (!(await saveAll())) return;
      const { editorText: before } = getState();
      await run(
        async (isCurrent) => {
          const note = await api.notes.restoreVersion(selectedNote.id, version.id);
          if (!isCurrent()) return;
          const { editorText } = getState();
          take(note, editorText === before ? note.content : editorText);
          await refreshVersions(note.id, isCurrent);
          stream.loadNotes();
        },
        () => {},
      );
    },
  };

  return {
    actions,
    startOver,
    isSaved,
    /** Goes on with what an earlier page left; its note is open by now. */
    resume(edit: UnsavedEdit) {
      unanswered = [...edit.unanswered, fingerprint(edit.text)];
      actions.editOpenNote(edit.text);
      keeper.flush();
    },
    /** Shows the open note as the server has it now, unless something has been typed over the old text. */
    takeNewer(note: QuickNote) {
      const { selectedNote } = getState();
      if (note.id !== selectedNote?.id) return;
      if (note.revision <= selectedNote.revision && !isThrownAway(note)) return;
      if (isSaved() && !saver.isRunning()) take(note, note.content, true);
    },
    /** Stores what still waits for a pause in the typing, or for the network. */
    saveSoon() {
      keeper.flush();
      if (!isSaved() && !getState().conflict) saver.saveAfter(0);
    },
  };
}

export type Autosave = ReturnType<typeof createAutosave>;
