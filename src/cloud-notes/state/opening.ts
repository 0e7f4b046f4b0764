import type { CloudNote } from "common/cloud-notes";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import type { Editing } from "./editing";
import type { Lists } from "./lists";
import type { Page } from "./page";
import { DEFAULT_NOTEBOOK, EMPTY_CLOUD_SNAPSHOT, newNote, summaryOf } from "./snapshots";
import { FRESH_DOCUMENT, NO_FILTER } from "./state";

interface Question {
  /** Where it is known before the answer. */
  id?: number;
  ask(): Promise<CloudNote>;
  retry(): unknown;
  failure: string;
}

/** Which view the list shows, and which note is open. */
export function createOpening(page: Page, lists: Lists, editing: Editing) {
  const { getState, setState, toast, fullNoteCache } = page;
  const latest = createLatest();

  function show(record: CloudNote | null, showEditor: boolean) {
    latest.cancel();
    const left = editing.openEdit();
    const layers = {
      openingNoteId: null,
      failedOpening: null,
      mobileEditorOpen: record !== null && (showEditor || getState().mobileEditorOpen),
    };
    if (record && left?.id() === record.id) {
      editing.learn(record);
      return setState(layers);
    }
    const note = record && editing.learn(record);
    const edit = note && editing.editOf(note);
    setState(({ outlineOpen }) => ({
      ...FRESH_DOCUMENT,
      ...layers,
      currentNote: note,
      openedAs: note?.id ?? 0,
      draft: edit?.draft() ?? EMPTY_CLOUD_SNAPSHOT,
      cloudSaveStatus: edit?.status() ?? "已保存",
      outlineOpen: outlineOpen && note !== null && !page.isPhone(),
    }));
    void left?.save();
    if (edit && !edit.isSettled()) void edit.save();
  }

  /** Gives nothing when the question fails, which the page tells, or when the user has gone on to something else. */
  async function fetchNote({ id = 0, ask, retry, failure }: Question): Promise<CloudNote | undefined> {
    const isLatest = latest.begin();
    setState({ openingNoteId: id, failedOpening: null });
    try {
      const note = await ask();
      return isLatest() ? note : undefined;
    } catch (error) {
      if (!isLatest()) return;
      const message = messageOf(error, failure);
      setState(({ currentNote, outlineOpen }) => ({
        openingNoteId: null,
        failedOpening: { message, retry },
        outlineOpen: outlineOpen && !!currentNote,
      }));
      toast.error(message);
    }
  }

  async function fetchAndShow(id: number, showEditor: boolean) {
    const note = await fetchNote({
      id,
      ask: () => api.cloudNotes.get(id),
      retry: () => fetchAndShow(id, showEditor),
      failure: "无法打开云笔记",
    });
    if (note) show(note, showEditor);
  }

  /** Opens a note, or with none closes the open one. What is unsaved of that one is saved. */
  async function openCloudNote(note: CloudNote | null, showEditor = true) {
    if (note && showEditor && page.isPhone()) setState({ searchPanelOpen: false });
    if (note?.body_loaded !== false) return show(note, showEditor);
    const cached = fullNoteCache.get(note.id);
    if (cached && cached.revision >= note.revision) return show(cached, showEditor);
    if (!editing.isOpen(note.id)) {
      const { outlineOpen } = getState();
      show(null, false);
      setState({ outlineOpen });
    }
    await fetchAndShow(note.id, showEditor);
  }

  function selectCloudFilter(
    activeNotebook: string,
    activeTag: string,
    trashMode: boolean,
    markedOnly = false,
  ) {
    show(null, false);
    const state = getState();
    const filter = { ...NO_FILTER, activeNotebook, activeTag, trashMode, markedOnly };
    setState({ notebookDrawerOpen: false });
    if (Object.entries(filter).every(([key, value]) => state[key as keyof typeof filter] === value)) return;
    const isNarrowed = activeTag || trashMode || markedOnly || state.searchInput.trim() || state.searchQuery;
    setState({
      ...filter,
      noteList: isNarrowed ? [] : lists.cachedUnfilteredList(activeNotebook),
      unloadedCount: 0,
      listLoading: true,
    });
  }

  return {
    fetchNote,
    openCloudNote,
    selectCloudFilter,

    /** For a link, which knows no more than the id. The open note stays when that one cannot be had. */
    async openCloudNoteById(id: number) {
      if (editing.isOpen(id)) return setState({ mobileEditorOpen: true });
      // Nothing can be written while the trash is shown.
      if (getState().trashMode) selectCloudFilter("", "", false);
      await fetchAndShow(id, true);
    },

    /** Takes what is typed from the click on, before the server has made the note. */
    async createCloudNote(force = false) {
      if (getState().creatingNote || (getState().trashMode && !force)) return;
      if (getState().trashMode) selectCloudFilter("", "", false);
      const { activeNotebook, activeTag } = getState();
      const note = newNote({
        title: "无标题",
        notebook: activeNotebook || DEFAULT_NOTEBOOK,
        tags: activeTag ? [activeTag] : [],
      });
      setState(({ noteList }) => ({
        creatingNote: true,
        untitledNoteId: note.id,
        noteList: [summaryOf(note), ...noteList],
      }));
      void openCloudNote(note);
      await editing.openEdit()?.whenIdle();
      setState({ creatingNote: false });
    },
  };
}

export type Opening = ReturnType<typeof createOpening>;
