import { compareNames } from "common/collation";
import type { GlobalSearchResult } from "./results";
import { SOURCES } from "./sources";

const RESULT_LIMIT = 50;

interface Findings {
  results: GlobalSearchResult[];
  /** How many sources did not answer. */
  failures: number;
}

/** Asks every source at once. What some of them do not answer is left out; when all fail, the search does. */
export async function searchEverywhere(query: string): Promise<Findings> {
  const answers = await Promise.allSettled(SOURCES.map((find) => find(query)));
  const found = answers.filter((answer) => answer.status === "fulfilled");
  if (found.length === 0) throw new Error("所有搜索来源都暂时不可用");
  const results = found
    .flatMap(({ value }) => value)
    .sort((a, b) => b.score - a.score || compareNames(a.title, b.title))
    .slice(0, RESULT_LIMIT);
  return { results, failures: answers.length - found.length };
}
