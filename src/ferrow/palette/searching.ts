import { atom, useAtomValue } from "jotai";
import { toast } from "sonner";
import { setAddressKeys } from "../core/address";
import { store } from "../core/data/view-state";
import { rpcClient } from "../core/rpc";
import { searchAtom } from "../core/search/search-state";
import { type ActiveFilter, addRecentSearch } from "../core/search/stored-searches";
import { hasTerm, toggleTerm } from "../mail/search-terms";
import { activeFiltersAtom, setActiveFilters, setSearchText } from "./active-filters";
import { closePalette } from "./palette-state";
import { createFilter } from "./search-filters";

const OPERATOR_TEXT = /^\s*(from|to|subject|has|is|after|before|label):/;

/** The new filters take the place of those of their types. Gives the older ones that stay. */
function addActiveFilters(added: ActiveFilter[]) {
  const kept = store
    .get(activeFiltersAtom)
    .filter(({ type }) => added.every((filter) => filter.type !== type));
  setActiveFilters([...kept, ...added]);
  return kept;
}

/** Its query gives way to the new search, so its button must not stay pressed. */
const leaveCategory = () => setAddressKeys({ category: null });

/** The search follows at once, so that no filter works unseen. */
export function removeActiveFilter({ id, value }: ActiveFilter) {
  setActiveFilters(store.get(activeFiltersAtom).filter((filter) => filter.id !== id));
  const search = store.get(searchAtom).value;
  if (hasTerm(search, value)) setSearchText(toggleTerm(search, value));
}

/** Searches for the text together with the filters that stay, and gives the whole search text. */
export function applySearch(text: string, filters: ActiveFilter[] = []) {
  closePalette();
  if (text.trim()) addRecentSearch(text);
  const isWords = text.trim() && !OPERATOR_TEXT.test(text);
  const kept = addActiveFilters(
    isWords ? [...filters, createFilter("search", text, `Search: "${text}"`, "search")] : filters,
  );
  // A saved search may hold them already.
  const others = kept.map(({ value }) => value).filter((value) => !hasTerm(text, value));
  const whole = [text, ...others].join(" ").trim();
  leaveCategory();
  setSearchText(whole);
  console.warn("Search applied", whole);
  return whole;
}

export const applyFilters = (...filters: ActiveFilter[]) =>
  applySearch(filters.map(({ value }) => value).join(" "), filters);

const searchingAtom = atom(false);
export const useIsSearching = () => useAtomValue(searchingAtom);

/** A search of typed words, which alone give the highlight. */
export async function runSearch(text: string, withAi: boolean) {
  if (store.get(searchingAtom)) return;
  if (!withAi) return setSearchText(applySearch(text), text);
  store.set(searchingAtom, true);
  try {
    const { query } = await rpcClient.ai.generateSearchQuery.mutate({ query: text });
    addActiveFilters([createFilter("search", query, `AI Search: "${text}"`, "ai-search")]);
    closePalette();
    leaveCategory();
    setSearchText(query, text);
  } catch (error) {
    console.error("Search error:", error);
    toast.error("Failed to process search");
  }
  store.set(searchingAtom, false);
}
