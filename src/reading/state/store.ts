/*
 * Builds the store of the reading page out of the notes, sync and official parts, which all work
 * on one zustand state handed to them as ground. Actions that replace the main area go through
 * show, which first asks about an unsaved year record, then clears what was shown and queries the
 * notes again. Some of them follow up with a sync of the book concerned. The caller has to run
 * start and keep the function it returns, which stops the sync and the notes.
 */
import type { ReadingBook } from "common/reading";
import { createStore } from "zustand/vanilla";
import { fresh, readingWorkspaceApi } from "@/core/api";
import { downloadText } from "@/core/format";
import type { ReadingTab } from "../rules/address";
import { exportFileName, readingReaderUrl } from "../rules/links";
import { createNotes } from "./notes";
import { createOfficial } from "./official";
import {
  type DetailTab,
  type Ground,
  initialState,
  type ReadingState,
  readingErrorText,
  type Toast,
} from "./state";
import { createSync } from "./sync";

const UNNARROWED = { searchText: "", filter: "all" } as const;

export function createReadingStore(tab: ReadingTab, toast: Toast) {
  const store = createStore(() => initialState(tab));
  const { getState, setState } = store;
  const ground: Ground = {
    ...store,
    toast,
    // One action runs at a time: a call made while another is running returns without doing its
    // work. A failed action ends in a toast, and the catch lets the flag be reset afterwards.
    async runAction(runningAction, work) {
      if (getState().runningAction) return;
      setState({ runningAction });
      await work().catch((error) => toast.error(readingErrorText(error)));
      setState({ runningAction: null });
    },
  };
  const notes = createNotes(ground);
  // The order matters: sync needs queryNotes, and official needs followRefusal. The latter is
  // split off here so that it does not become part of the returned store.
  const { followRefusal, ...sync } = createSync(ground, notes.queryNotes);
  const official = createOfficial(ground, followRefusal);

  const mayLeave = () => !getState().yearPlanDirty || window.confirm("当前内容尚未保存，确定离开吗？");

  /** Shows something else in the main area. False when the user keeps the unsaved year record instead. */
  function show(view: Partial<ReadingState>) {
    if (!mayLeave()) return false;
    official.resetOfficialData();
    // The items and the dirty flag come after the view, so no view can override them. queryNotes
    // takes no arguments, so the new state has to be set before it is called.
    setState({ ...view, items: [], yearPlanDirty: false });
    notes.queryNotes();
    return true;
  }

  const detailOf = (selectedBook: ReadingBook, hasOwnEntry: boolean) =>
    ({
      selectedBook,
      hasOwnEntry,
      detailTab: "notes",
      chapterUid: "",
      reviewType: "0",
      searchText: "",
    }) as const;

  const closeBookDetail = () => show({ selectedBook: null, searchText: "" });

  function closeReader() {
    const { readerBook } = getState();
    // The book is read before show clears it. If the user stays with the unsaved record, nothing
    // is synced.
    if (readerBook && show({ readerBook: null })) sync.refreshBook(readerBook);
  }

  return {
    ...store,
    ...notes,
    ...official,
    ...sync,
    mayLeave,
    start() {
      const stopSync = sync.followSync();
      return () => {
        stopSync();
        notes.stopNotes();
      };
    },
    narrow(by: Partial<Pick<ReadingState, "searchText" | "filter">>) {
      setState(by);
      notes.queryNotes();
    },
    retry() {
      void sync.reloadWorkspace();
      notes.queryNotes();
    },
    showTab: (tab: ReadingTab, yearPlanInitialBook: ReadingBook | null = null) =>
      show({
        tab,
        yearPlanInitialBook,
        selectedBook: null,
        readerBook: null,
        shelfPlace: null,
        ...UNNARROWED,
      }),
    openBookDetail(book: ReadingBook, { hasOwnEntry = false } = {}) {
      // Syncs only a book whose details were never synced, and only if the view really changed.
      if (show(detailOf(book, hasOwnEntry)) && !book.last_detail_sync_at) sync.refreshBook(book);
    },
    showCitedBook(id: number) {
      const book = getState().workspace?.books.find((each) => each.id === id);
      if (book) show({ ...detailOf(book, true), readerBook: null, ...UNNARROWED });
      else toast.error("引用的书籍已不可用");
    },
    closeBookDetail,
    showDetailTab(detailTab: DetailTab) {
      // Stays within the same book, so it does not go through show: no question is asked and the
      // items remain.
      official.resetOfficialData();
      setState({ detailTab });
    },
    openReader(book: ReadingBook) {
      if (show({ readerBook: book, ...UNNARROWED }) && !readingReaderUrl(book)) sync.refreshBook(book);
    },
    closeReader,
    /** The phone's way back from a book. */
    stepBack() {
      // Undoes one layer at each call: first the source item, then the reader, then the book
      // detail.
      const { sourceItem, readerBook } = getState();
      if (sourceItem) setState({ sourceItem: null });
      else if (readerBook) closeReader();
      else closeBookDetail();
    },
    exportBook: (book: ReadingBook) =>
      ground.runAction("export", async () => {
        const { title, content } = await fresh(() => readingWorkspaceApi.exportBook(book.id));
        downloadText(content, exportFileName(title), "text/markdown");
      }),
  };
}

export type ReadingStore = ReturnType<typeof createReadingStore>;
