import type { AgentResourceType } from "common/agent";
import { searchedText, searchTerms } from "common/search";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import type { Backend } from "../core/backend";
import { defineTable } from "../core/tables";

/** A piece of the user's content, as projects, searches and sources see it. */
export interface Resource {
  id: number;
  label: string;
  /** The page of the client that opens it. */
  url: string;
  /** Its content in words. Called only for the few that are shown or read. */
  text(): string;
  /** Somebody outside wrote it: mail, collected material, a subscribed calendar. */
  isForeign?: boolean;
}

/** Neither call gives what is in the trash or out of the user's reach. */
interface ResourceAdapter {
  type: AgentResourceType;
  /** What such a record is called. */
  kind: string;
  /** By title and content, the latest first. An empty query gives all. */
  search(backend: Backend, user: number, query: string): Resource[];
  find(backend: Backend, user: number, id: number): Resource | undefined;
}

export const AGENT_RESOURCES = defineTable<ResourceAdapter>();

/** The records in whose texts every word of a query stands. */
export function matching<T>(
  records: readonly T[],
  query: string,
  textsOf: (record: T) => (string | null | undefined)[],
): T[] {
  const terms = searchTerms(query);
  return records.filter((record) => {
    const text = terms.length > 0 ? searchedText(textsOf(record).join("\n")) : "";
    return terms.every((term) => text.includes(term));
  });
}

/** A name for a text that has none. */
export const firstLine = (text: string, length = 40) =>
  cutText(/\S.*/.exec(wordsOf(text))?.[0] ?? "", length).trim();
