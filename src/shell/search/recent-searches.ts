import { parseTextList } from "common/json";
import { localStore } from "@/core/storage";

const LIMIT = 5;

const keyOf = (userId: number | undefined) => `global_search_recent:${userId ?? "anonymous"}`;

/** The latest queries of a user, newest first. */
export const readRecentSearches = (userId: number | undefined) =>
  parseTextList(localStore.read(keyOf(userId))).slice(0, LIMIT);

export function keepRecentSearch(userId: number | undefined, query: string) {
  const recent = [...new Set([query, ...readRecentSearches(userId)])].slice(0, LIMIT);
  localStore.writeJson(keyOf(userId), recent);
}
