/**
 * Reads the reading page's tab, ids and year out of the address. Input that does not fit gives the
 * shelf or undefined instead of an error.
 */
export type ReadingTab = "shelf" | "notes" | "history" | "year";

export const READING_TAB_PATHS: Record<ReadingTab, string> = {
  shelf: "/reading",
  notes: "/reading/notes",
  history: "/reading/history",
  year: "/reading/year",
};

export function readingTabFromPath(path: string): ReadingTab {
  // Empty parts are skipped, so "/reading/notes/" still gives "notes".
  const last = path.split("/").findLast(Boolean);
  return last === "notes" || last === "history" || last === "year" ? last : "shelf";
}

export const hasDeepLink = (query: URLSearchParams) =>
  ["book", "item", "record", "year"].some((key) => query.has(key));

export function idInQuery(value: string | null) {
  // A missing value becomes 0 and is refused, as are fractions.
  const id = Number(value);
  return Number.isSafeInteger(id + 1) && id > 0 ? id : undefined;
}

export const FIRST_YEAR = 2000;
export const LAST_YEAR = 2100;

export function yearInQuery(value: string | null) {
  const year = Number(value);
  return Number.isInteger(year) && year >= FIRST_YEAR && year <= LAST_YEAR ? year : undefined;
}
