const LIMIT = 5;

const keyOf = (userId: number | undefined) => `global_search_recent:${userId ?? "anonymous"}`;

/** The latest queries of a user, newest first. */
export function readRecentSearches(userId: number | undefined): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOf(userId)) ?? "[]");
    return Array.isArray(stored) ? stored.filter((entry) => typeof entry === "string").slice(0, LIMIT) : [];
  } catch {
    return [];
  }
}

export function keepRecentSearch(userId: number | undefined, query: string) {
  const recent = [...new Set([query, ...readRecentSearches(userId)])].slice(0, LIMIT);
  try {
    localStorage.setItem(keyOf(userId), JSON.stringify(recent));
  } catch {
    // A full storage costs the list, not the search.
  }
}
