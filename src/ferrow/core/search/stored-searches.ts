import { isRecord, isText, parseJsonList, parseTextList } from "common/json";
import { localStore, sessionStore } from "@/core/storage";
import { pageUser } from "../page-user";

/** A part of the search that the palette shows as a chip. */
export interface ActiveFilter {
  id: string;
  /** A new filter takes the place of those of its type. */
  type: string;
  value: string;
  display: string;
}

export interface SavedSearch {
  id: string;
  name: string;
  query: string;
  createdAt: string;
}

const ACTIVE_FILTERS = "mail-active-filters";
const RECENT_SEARCHES = "mail-recent-searches";
const SAVED_SEARCHES = "mail-saved-searches";
const MOST_RECENT = 10;

/** A search names people and subjects, which are nothing to the next user of this browser. */
const own = (key: string) => `${key}:${pageUser()}`;

const readRecords = <Entry>(key: string, texts: (keyof Entry & string)[], storage = localStore) =>
  parseJsonList(storage.read(own(key))).filter(
    (entry): entry is Entry => isRecord(entry) && texts.every((field) => isText(entry[field])),
  );

function write(key: string, list: unknown[] | null, failure: string, storage = localStore) {
  if (!storage.writeJson(own(key), list)) console.error(failure, "the storage is full or forbidden");
}

/** They narrow the folder in which they were set, in this tab. */
interface StoredFilter extends ActiveFilter {
  path: string;
}

export const loadActiveFilters = (): ActiveFilter[] =>
  readRecords<StoredFilter>(ACTIVE_FILTERS, ["id", "type", "value", "display", "path"], sessionStore)
    .filter(({ path }) => path === location.pathname)
    .map(({ path: _, ...filter }) => filter);

export function storeActiveFilters(filters: ActiveFilter[]) {
  const stored = filters.map((filter): StoredFilter => ({ ...filter, path: location.pathname }));
  if (filters.length > 0) write(ACTIVE_FILTERS, stored, "Failed to save filters:", sessionStore);
  else write(ACTIVE_FILTERS, null, "Failed to clear filters:", sessionStore);
}

export const loadRecentSearches = () => parseTextList(localStore.read(own(RECENT_SEARCHES)));

export const addRecentSearch = (text: string) =>
  write(
    RECENT_SEARCHES,
    [...new Set([text, ...loadRecentSearches()])].slice(0, MOST_RECENT),
    "Failed to save recent search:",
  );

export const loadSavedSearches = () => readRecords<SavedSearch>(SAVED_SEARCHES, ["id", "name", "query"]);

export const addSavedSearch = (search: SavedSearch) =>
  write(SAVED_SEARCHES, [search, ...loadSavedSearches()], "Failed to save search:");

export const deleteSavedSearch = (id: string) =>
  write(
    SAVED_SEARCHES,
    loadSavedSearches().filter((search) => search.id !== id),
    "Failed to delete saved search:",
  );
