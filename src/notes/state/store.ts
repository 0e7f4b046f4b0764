import { createAutosave } from "./autosave";
import { createCardActions } from "./card-actions";
import { createComposerActions } from "./composer";
import { createFilters } from "./filters";
import { createOpenNote } from "./open-note";
import { createOtherViews } from "./other-views";
import { createState, type PageServices } from "./page";
import { createStartData } from "./start-data";
import { EMPTY_NOTE_STATS, type NotesState } from "./state";
import { draftKey, readDraftText } from "./stored-draft";
import { createStream } from "./stream";
import { createTagActions } from "./tag-actions";

const initialState = (userId: number): NotesState => ({
  userId,
  view: "notes",
  notes: [],
  listLoading: true,
  loadingMore: false,
  hasMore: false,
  listError: "",
  tagFilter: "",
  dailyDate: "",
  search: "",
  expandedNotes: new Set(),
  cardAction: null,

  viewLoading: false,
  viewError: "",
  stats: EMPTY_NOTE_STATS,
  trash: [],
  review: { queue: [], random: null, onThisDay: [] },
  reviewIndex: 0,
  reviewTag: "",
  reviewExcludedTag: "",
  reviewMonths: 6,
  reviewLimit: 8,

  tags: [],
  tagOrder: [],
  collapsedTags: new Set(),
  draggedTag: null,
  tagMenu: null,

  draft: readDraftText(draftKey(userId)),
  composerExpanded: false,
  saving: false,
  uploading: false,
  recognizing: false,
  tagPickerOpen: false,
  templatePanelOpen: false,
  composerSheetOpen: false,
  moreToolsOpen: false,
  personalTemplates: [],
  templateName: "",
  savingTemplates: false,

  selectedNote: null,
  panelMode: "connections",
  editorText: "",
  isReread: false,
  saveStatus: "",
  conflict: null,
  related: [],
  versions: [],
  followUpBusy: false,
  followUpAtRisk: false,
  panelUploading: false,

  searchOpen: false,
  exportOpen: false,
  exporting: false,
  phoneSearchOpen: false,
  actionsSheetOpen: false,
});

/**
 * The store of one mounted quick-notes page and one user. Components read it with `useNotes(selector)` and get the
 * store itself, which never changes, with `useNotesStore()`. Handlers read the latest state with `getState()`; what has
 * no operation of its own, such as the view, the review's filter, popovers and sheets, is set with `setState()`.
 */
export function createNotesStore(services: PageServices) {
  const page = { ...services, ...createState(initialState(services.userId)) };
  const stream = createStream(page);
  const startData = createStartData(page);
  const otherViews = createOtherViews(page, stream, startData);
  const composer = createComposerActions(page, stream, startData);
  const autosave = createAutosave(page, stream);
  const openNote = createOpenNote(page, autosave, startData);

  return {
    getState: page.getState,
    getInitialState: page.getInitialState,
    setState: page.setState,
    subscribe: page.subscribe,

    loadNotes: stream.loadNotes,
    loadMoreNotes: stream.loadMoreNotes,
    refreshCounts: startData.refreshCounts,
    ...otherViews.actions,
    ...createFilters(page),
    ...composer.actions,
    ...createCardActions(page, stream, startData),
    ...createTagActions(page, stream, startData),
    ...openNote.actions,
    ...autosave.actions,

    openComposer(focus?: boolean) {
      // On wide windows the panel of an open note would lie over the composer.
      const isCovered = () => !page.isPhone() && page.getState().selectedNote !== null;
      if (isCovered()) openNote.actions.closeOpenNote();
      if (!isCovered()) composer.actions.openComposer(focus);
    },
    followNoteLink: openNote.followNoteLink,
    sendUnsaved: autosave.saveSoon,
    /** Loads and listens until the returned function is called. */
    start() {
      startData.start();
      const stops = [
        stream.startStream(),
        otherViews.startOtherViews(),
        composer.startComposer(),
        openNote.startOpenNote(),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

export type NotesStore = ReturnType<typeof createNotesStore>;
