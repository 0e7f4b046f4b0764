/*
 * Loads the notes page by page, edits their tags and fetches a single cited one. queryNotes starts
 * a new list, and loadMoreItems continues it from the cursor of the last answer. Each answer is
 * checked against the latest request before it reaches the state, so a slow one cannot overwrite a
 * newer list.
 */
import type { ReadingItem } from "common/reading";
import { api, readingWorkspaceApi } from "@/core/api";
import { createLatest } from "@/core/async";
import { type Ground, readingErrorText } from "./state";

const TYPING_PAUSE_MS = 200;

/** Never from the request cache: a sync adds notes without any write of this page. */
const askItems = (query: Record<string, string | number>) =>
  readingWorkspaceApi.items(query, { cache: "no-store" });

/** The list of highlights and thoughts: of all books, of the selected one, or of the one being read. */
export function createNotes({ getState, setState, toast, runAction }: Ground) {
  const queries = createLatest();
  // Separate from the queries, so a new search does not drop a cited item on its way.
  const sources = createLatest();
  // The check of the newest query, shared with loadMoreItems so that further pages are dropped
  // along with the list they belong to.
  let isCurrent = () => false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function currentQuery() {
    const { searchText, filter, readerBook, selectedBook } = getState();
    // The book being read goes before the selected one if both are set.
    const book = readerBook ?? selectedBook;
    const isType = filter === "highlight" || filter === "thought";
    return { q: searchText, ...(book && { book_id: book.id }), ...(isType && { type: filter }) };
  }

  /** Drops what is on its way, and asks again if the list is shown. The old notes stay until the answer. */
  function queryNotes() {
    // Begun before the check for being shown, so leaving the notes also drops an answer still on
    // its way.
    const isLatest = queries.begin();
    isCurrent = isLatest;
    clearTimeout(timer);
    const { workspace, tab, selectedBook, readerBook } = getState();
    const isShown = Boolean(workspace && (tab === "notes" || selectedBook || readerBook));
    // Without a cursor loadMoreItems does nothing, so no page can be added to the old list
    // meanwhile.
    setState({ nextCursor: null, loadingMore: false, isQuerying: isShown });
    if (!isShown) return;
    timer = setTimeout(async () => {
      try {
        // The query is read after the pause, so it holds the text as typed by then.
        const { items, next_cursor } = await askItems(currentQuery());
        if (isLatest()) setState({ items, nextCursor: next_cursor, isQuerying: false, pageError: "" });
      } catch (error) {
        if (isLatest()) setState({ pageError: readingErrorText(error), isQuerying: false });
      }
    }, TYPING_PAUSE_MS);
  }

  async function loadMoreItems() {
    const { nextCursor, loadingMore } = getState();
    if (nextCursor === null || loadingMore) return;
    const isLatest = isCurrent;
    setState({ loadingMore: true });
    try {
      const { items, next_cursor } = await askItems({ ...currentQuery(), before: nextCursor });
      // The items are read again after the wait, which keeps tags edited in the meantime.
      if (isLatest()) setState({ items: [...getState().items, ...items], nextCursor: next_cursor });
    } catch (error) {
      if (isLatest()) toast.error(readingErrorText(error));
    }
    // A newer query has already reset the flag, and it may by now belong to another load.
    if (isLatest()) setState({ loadingMore: false });
  }

  function editTags({ id, tags }: ReadingItem) {
    const typed = window.prompt("用逗号分隔摘录标签", tags.join("，"));
    // Null means the prompt was cancelled.
    if (typed === null) return;
    return runAction("tags", async () => {
      const saved = await api.reading.updateItemTags(id, typed.split(/[,，]/));
      setState({
        items: getState().items.map((item) => (item.id === id ? { ...item, tags: saved.tags } : item)),
      });
    });
  }

  async function fetchSource(id: number, isLatest: () => boolean) {
    setState({ sourceItem: null });
    try {
      // Asks for one item before id + 1: for 42 that is 43. If 42 is gone the answer may hold
      // another item, hence the comparison of ids.
      const { items } = await askItems({ before: id + 1, limit: 1 });
      if (!isLatest()) return;
      const sourceItem = items.find((item) => item.id === id);
      if (sourceItem) setState({ sourceItem });
      else toast.error("引用的划线或想法已不可用");
    } catch (error) {
      if (isLatest()) toast.error(readingErrorText(error));
    }
  }

  return {
    queryNotes,
    loadMoreItems,
    editTags,
    /** Shows the item that an address names. Gives what drops the answer. */
    showCitedItem(id: number) {
      void fetchSource(id, sources.begin());
      return sources.cancel;
    },
    stopNotes() {
      queries.cancel();
      clearTimeout(timer);
    },
  };
}
