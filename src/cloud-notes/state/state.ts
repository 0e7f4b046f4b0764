import type {
  CloudNote,
  CloudNotebook,
  CloudNotebookGroup,
  CloudNoteKnowledgeLink,
  CloudNoteSnapshot,
  CloudNoteTag,
} from "common/cloud-notes";
import { EMPTY_CLOUD_SNAPSHOT } from "./snapshots";

export type CloudSaveStatus = "已保存" | "未保存" | "保存中…" | "保存失败" | "版本冲突";

export interface CloudNoteTemplate {
  id: string;
  name: string;
  content: string;
}

/** What belongs to one open note, as it is when a note opens. */
export const FRESH_DOCUMENT = {
  editorMode: "rich" as "rich" | "source",
  previewMode: false,
  moreMenuOpen: false,
  linksMenuOpen: false,
  mobileActionsOpen: false,
  historyOpen: false,
  templatesOpen: false,
  linkDialogOpen: false,
  relationsOpen: false,
  noteLinkPickerOpen: false,
  attachmentsOpen: false,
  knowledgeLink: null as CloudNoteKnowledgeLink | null,
};

export const NO_FILTER = {
  activeNotebook: "",
  activeTag: "",
  markedOnly: false,
  todayMode: false,
  trashMode: false,
};

export const INITIAL_STATE = {
  /** Summaries of the first matches; more come as the list is scrolled. */
  noteList: [] as CloudNote[],
  /** How many matches follow them. */
  unloadedCount: 0,
  notebookList: [] as CloudNotebook[],
  groupList: [] as CloudNotebookGroup[],
  tagList: [] as CloudNoteTag[],
  markedCount: 0,
  listLoading: true,
  listError: "",

  ...NO_FILTER,
  searchInput: "",
  searchQuery: "",
  sortMode: "smart",

  /** The newest record known of the open note. It changes with every save: select its fields. */
  currentNote: null as CloudNote | null,
  /** Its id at the opening. A new note gets another one from the server while it is being written. */
  openedAs: 0,
  /** Changes with every key: select its fields. */
  draft: EMPTY_CLOUD_SNAPSHOT as CloudNoteSnapshot,
  cloudSaveStatus: "已保存" as CloudSaveStatus,
  /** The text with what a panel has put in last: the editor can undo that. */
  insertedContent: "",
  /** 0 while the server has yet to say which note it is. */
  openingNoteId: null as number | null,
  /** Why the note that was asked for last is not open. */
  failedOpening: null as { message: string; retry(): unknown } | null,
  creatingNote: false,
  /** Closed notes with unsaved text that met a newer one: it waits for the user's choice. */
  conflictedNotes: [] as number[],
  /** The note just made, until its title field has taken the focus. */
  untitledNoteId: null as number | null,
  collectingKnowledge: false,
  downloadingNote: false,
  downloadingNotebooks: [] as number[],
  personalTemplates: [] as CloudNoteTemplate[],
  ...FRESH_DOCUMENT,

  outlineOpen: false,
  mobileEditorOpen: false,
  notebookPaneOpen: true,
  expandedGroups: [] as number[],
  notebookDrawerOpen: false,
  searchPanelOpen: false,
  /** Names of notebooks and groups that are being typed, by the place of their form. */
  typedNames: {} as Record<string, string | undefined>,
  organizeContext: null as { note: CloudNote; x: number; y: number } | null,
};

export type CloudNotesState = typeof INITIAL_STATE;
