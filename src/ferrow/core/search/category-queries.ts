import { defaultMailCategories, type MailCategory } from "common/webmail-settings";

export const ALL_MAIL = "All Mail";

export const parseCategoryParam = (text: string | null | undefined) =>
  (text ?? "")
    .split(",")
    .map((id) => id.trim())
    .filter(Boolean);

export const joinCategoryParam = (ids: string[]) => ids.join(",");

/** "All Mail" stands alone or not at all. */
export function toggleCategory(selected: string[], id: string) {
  const others = selected.filter((other) => other !== ALL_MAIL && other !== id);
  const toggled = selected.includes(id) ? others : [...others, id];
  return id === ALL_MAIL || toggled.length === 0 ? [ALL_MAIL] : toggled;
}

const joinGroups = (texts: string[], separator: string) =>
  texts.map((text) => (texts.length > 1 ? `(${text})` : text)).join(separator);

/** Categories widen each other; "Unread" narrows them. */
export function buildCategorySearch(
  selected: string[],
  categories: Pick<MailCategory, "id" | "searchValue">[],
) {
  const chosen = categories.filter(({ id, searchValue }) => searchValue && selected.includes(id));
  const others = chosen.filter(({ id }) => id !== "Unread").map(({ searchValue }) => searchValue);
  const unread = chosen.find(({ id }) => id === "Unread")?.searchValue ?? "";
  return joinGroups([joinGroups(others, " OR "), unread].filter(Boolean), " ");
}

const knownCategorySearches = defaultMailCategories.map(({ searchValue }) =>
  searchValue.replace(/[()]/g, "\\$&"),
);
const CATEGORY_SEARCH = new RegExp(`(?<![^\\s(])(?:${knownCategorySearches.join("|")})(?![^\\s)])`, "g");

/** Stands where a query was, so that only the parentheses and operators that it leaves empty go with it. */
const GAP = "\uFFFC";
const EMPTIED = new RegExp(`\\(\\s*${GAP}\\s*\\)|\\bNOT\\s+${GAP}|${GAP}\\s+(?:(?:AND|OR)\\s+)?${GAP}`, "g");
const GAP_WITH_OPERATOR = new RegExp(`${GAP}\\s+(?:AND|OR)(?:\\s+|$)|\\s(?:AND|OR)\\s+${GAP}|${GAP}`, "g");

function widenGaps(text: string): string {
  const wider = text.replace(EMPTIED, GAP);
  return wider === text ? text : widenGaps(wider);
}

export const stripCategorySearches = (text: string) =>
  widenGaps(text.replace(CATEGORY_SEARCH, GAP)).replace(GAP_WITH_OPERATOR, "").replace(/\s+/g, " ").trim();

/** The text with this category's query in front, in place of any other. */
export function withCategorySearch(searchValue: string, text: string) {
  const rest = stripCategorySearches(text);
  return `${searchValue} ${rest && `AND ${rest}`}`;
}
