/*
 * Holds the active search filters, with a stored copy that outlives a reload, and keeps them in
 * step with the search text. Changes go through setActiveFilters, which writes both places;
 * restoring reads the copy back and rebuilds the text from it.
 */
import { atom } from "jotai";
import { store } from "../core/data/view-state";
import { highlightKeyword } from "../core/search/highlightKeyword";
import { searchAtom } from "../core/search/search-state";
import { type ActiveFilter, loadActiveFilters, storeActiveFilters } from "../core/search/stored-searches";

export const activeFiltersAtom = atom<ActiveFilter[]>([]);

export function setActiveFilters(filters: ActiveFilter[]) {
  store.set(activeFiltersAtom, filters);
  storeActiveFilters(filters);
}

export const setSearchText = (value: string, highlighted = value) =>
  store.set(searchAtom, (search) => ({ ...search, value, highlight: highlightKeyword(highlighted) }));

export function restoreActiveFilters() {
  const filters = loadActiveFilters();
  store.set(activeFiltersAtom, filters);
  // Two filters give "label:Work is:unread". Without filters the present search text is kept.
  if (filters.length > 0) setSearchText(filters.map(({ value }) => value).join(" "));
}

export function clearAllFilters() {
  // The filters go first, so the subscription below finds nothing left to clear when the text is
  // emptied.
  setActiveFilters([]);
  setSearchText("");
}

// Whoever empties the search box has done with its filters too: a reload must not bring them back.
store.sub(searchAtom, () => {
  // Writes only the filters, not the search, so it cannot set itself off again.
  if (!store.get(searchAtom).value && store.get(activeFiltersAtom).length > 0) setActiveFilters([]);
});
