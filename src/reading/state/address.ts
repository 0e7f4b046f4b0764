import type { ReadingBook } from "common/reading";
import { useEffect, useEffectEvent } from "react";
import { useLocation, useNavigate } from "react-router";
import { useModuleStart } from "@/core/navigation";
import {
  hasDeepLink,
  idInQuery,
  READING_TAB_PATHS,
  type ReadingTab,
  readingTabFromPath,
} from "../rules/address";
import { useReading, useReadingStore } from "./context";

/** Gives false when the user would rather stay. A book is handed on to the year plan. */
export function useSwitchTab() {
  const { getState, showTab } = useReadingStore();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  return (tab: ReadingTab, book?: ReadingBook) => {
    // The path of the last switch may not have been drawn yet.
    const isThere = getState().tab === tab && pathname === READING_TAB_PATHS[tab];
    if (!showTab(tab, book)) return false;
    if (!isThere) void navigate(READING_TAB_PATHS[tab]);
    return true;
  };
}

/** Follows the address: its tab, what it cites, and whether it leaves room for an automatic sync. */
export function useAddress() {
  const store = useReadingStore();
  const isLoaded = useReading((state) => state.workspace !== null);
  const location = useLocation();
  const navigate = useNavigate();
  const query = new URLSearchParams(location.search);
  const isDeepLink = hasDeepLink(query);
  const [bookId, itemId] = [idInQuery(query.get("book")), idInQuery(query.get("item"))];

  const stayOn = useEffectEvent((tab: ReadingTab) => navigate(READING_TAB_PATHS[tab], { replace: true }));
  useEffect(() => {
    const [wanted, { tab }] = [readingTabFromPath(location.pathname), store.getState()];
    if (wanted !== tab && !store.showTab(wanted)) void stayOn(tab);
  }, [store, location]);

  useModuleStart(() => store.showTab("shelf"));

  useEffect(() => {
    void store.loadWorkspace().then((isThere) => isThere && !isDeepLink && store.syncIfDue());
    if (isDeepLink) return;
    function onFocus() {
      const { readerBook, selectedBook } = store.getState();
      if (!document.hidden) store.syncIfDue(readerBook ?? selectedBook);
    }
    window.addEventListener("focus", onFocus);
    return () => window.removeEventListener("focus", onFocus);
  }, [store, isDeepLink]);

  useEffect(() => {
    if (!isLoaded) return;
    if (bookId) store.showCitedBook(bookId);
    if (itemId) return store.showCitedItem(itemId);
  }, [store, isLoaded, bookId, itemId]);
}
