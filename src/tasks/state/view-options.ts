/*
 * Moves the page's view settings between text preferences and the page state. Reading replaces
 * values it does not accept with defaults, and writing goes through one table that turns state
 * fields back into preference keys. When preferences arrive late, they are merged into the state
 * field by field and the result is written back. After that, a subscription saves the stored
 * fields as they change. The last values read are kept between merges, because they tell a field
 * the user has changed from an untouched one.
 */
import { parseJsonObject } from "common/json";
import type { Level } from "common/tasks";
import { parseRowDetails } from "../rules/options";
import { parseSmartViewVisibility } from "../rules/smart-view-visibility";
import { isSmartView, parseSmartViewOrder } from "../rules/smart-views";
import {
  normaliseSecondarySortBy,
  normaliseTodoGroupBy,
  normaliseTodoSortBy,
} from "../rules/todo-view-options";
import type { Page, PageServices } from "./page";
import type { TasksState } from "./state";

type GetPref = PageServices["preferences"]["getPref"];

/**
 * Entries with any other value are dropped one by one: `{"a":"open","b":1}` gives `{a: "open"}`.
 */
const readFolderStates = (text: string) =>
  Object.fromEntries(
    Object.entries(parseJsonObject(text)).filter(
      (entry): entry is [string, "open" | "closed"] => entry[1] === "open" || entry[1] === "closed",
    ),
  );

const direction = (text: string) => (text === "desc" ? "desc" : "asc");
const level = (text: string): Level => (text === "high" ? "high" : "low");

/** What the preferences say when the page opens. */
export function readViewOptions(getPref: GetPref, view: string | null) {
  const viewMode = getPref("todoListViewMode", "list");
  // A view passed in wins over the stored default, and only null falls back to it. Both still go
  // through the check below, which turns "inbox" into "today".
  const smartView = view ?? getPref("todoDefaultView", "today");
  return {
    smartView: isSmartView(smartView) && smartView !== "inbox" ? smartView : "today",
    sortBy: normaliseTodoSortBy(getPref("todoSortBy", "order")),
    sortDirection: direction(getPref("todoSortDirection", "asc")),
    secondarySortBy: normaliseSecondarySortBy(getPref("todoSecondarySortBy", "none")),
    secondarySortDirection: direction(getPref("todoSecondarySortDirection", "asc")),
    groupBy: normaliseTodoGroupBy(getPref("todoGroupBy", "default"), getPref("todoGroupingVersion", "")),
    listViewMode: viewMode === "kanban" || viewMode === "timeline" ? viewMode : "list",
    rowDetails: parseRowDetails(getPref("todoRowDetails", "{}")),
    folderDefaultStates: readFolderStates(getPref("todoFolderDefaultStates", "{}")),
    quickAddImportance: level(getPref("todoDefaultImportance", "low")),
    quickAddUrgency: level(getPref("todoDefaultUrgency", "low")),
  } satisfies Partial<TasksState>;
}

/** These the settings page and other devices change while the task page is open. */
export const readSmartViews = (getPref: GetPref) => ({
  smartViewVisibility: parseSmartViewVisibility(getPref("todoSmartViewVisibility")),
  smartViewOrder: parseSmartViewOrder(getPref("todoSmartViewOrder", "[]")),
});

/**
 * Only the fields listed here are ever written back. The others, such as the quick-add defaults,
 * are just read.
 */
const STORED: { [Key in keyof TasksState]?: (state: TasksState) => Record<string, string> } = {
  sortBy: ({ sortBy }) => ({ todoSortBy: sortBy }),
  sortDirection: ({ sortDirection }) => ({ todoSortDirection: sortDirection }),
  secondarySortBy: ({ secondarySortBy }) => ({ todoSecondarySortBy: secondarySortBy }),
  secondarySortDirection: (state) => ({ todoSecondarySortDirection: state.secondarySortDirection }),
  // The two keys are written together because the reader hands both to normaliseTodoGroupBy.
  groupBy: ({ groupBy }) => ({ todoGroupBy: groupBy, todoGroupingVersion: "1" }),
  listViewMode: ({ listViewMode }) => ({ todoListViewMode: listViewMode }),
  rowDetails: ({ rowDetails }) => ({ todoRowDetails: JSON.stringify(rowDetails) }),
};
const STORED_KEYS = Object.keys(STORED) as (keyof typeof STORED)[];

/**
 * A key without an entry in STORED yields undefined, which Object.assign skips.
 */
const preferencesOf = (state: TasksState, keys: (keyof TasksState)[]): Record<string, string> =>
  Object.assign({}, ...keys.map((key) => STORED[key]?.(state)));

export function createViewOptions(page: Page, view: string | null) {
  const { getState, setState, preferences } = page;
  let read = readViewOptions(preferences.getPref, view);

  return {
    /**
     * Call it when the server's preferences have arrived: until then the page may have started from none. What the user
     * has changed on the page since stays.
     */
    takePreferences() {
      const state = getState();
      const before = read;
      read = readViewOptions(preferences.getPref, view);
      // Compared as JSON because rowDetails and the folder states are objects, for which identity
      // says nothing about content. If "asc" was read and the user has since chosen "desc", the
      // field differs from `before`, so the arriving value is left out and "desc" is written back
      // below.
      const unchanged = Object.entries(read).filter(
        ([key]) =>
          JSON.stringify(state[key as keyof typeof read]) ===
          JSON.stringify(before[key as keyof typeof read]),
      );
      setState(Object.fromEntries(unchanged));
      // The state is fetched again, since `state` above was taken before the merge.
      preferences.setPrefs(preferencesOf(getState(), STORED_KEYS));
    },
    takeSmartViews: () => setState(readSmartViews(preferences.getPref)),
    startKeepingOptions: () =>
      page.subscribe((state, before) => {
        const changed = STORED_KEYS.filter((key) => state[key] !== before[key]);
        if (changed.length > 0) preferences.setPrefs(preferencesOf(state, changed));
      }),
  };
}
