/*
 * Looks up, searches and pages a user's records of different types through one adapter per type.
 * Stored links go through locate and search hits through page, and both end in described, which
 * gives them the same shape. Nothing found is cached here, so every call asks the adapter again.
 */
import {
  type AgentProjectResource,
  type AgentResourceSearchResult,
  type AgentResourceType,
  RESOURCE_PAGE_SIZE,
} from "common/agent";
import { cutText, onOneLine } from "common/text";
import { wordsOf } from "common/typed-markup";
import { AGENT_RESOURCES, type Resource } from "../agent-tools";
import type { Backend } from "../core/backend";
import { notFound } from "../core/http";
import type { ResourceLink } from "./records";

const EXCERPT_LENGTH = 80;

/** The signs of Markdown, and the numbers that lists of records name for the model. */
const MARKS = /^[ \t]*(?:[-*+]|#{1,6}|>)[ \t]+(?:#\d+ |\[[ xX]\] )?|==|`|-{3,}/gm;

/**
 * MARKS is anchored to line starts, so it must run before onOneLine joins the lines. It turns "-
 * #12 Buy milk" into "Buy milk".
 */
export const excerptOf = (markdown: string, length = EXCERPT_LENGTH) =>
  cutText(onOneLine(wordsOf(markdown).replace(MARKS, "").replaceAll("|", " ")), length);

/** The user's content of all rooms. A type to which no room has given its row has no records. */
export function createResources(backend: Backend) {
  const adapters = new Map(AGENT_RESOURCES.rows(backend).map((adapter) => [adapter.type, adapter]));

  // Links carry ids as text, hence Number. Undefined means either an unknown type or a missing
  // record.
  const locate = (user: number, { type, id }: Pick<ResourceLink, "type" | "id">) =>
    adapters.get(type)?.find(backend, user, Number(id));

  const search = (user: number, type: AgentResourceType, query: string) =>
    adapters.get(type)?.search(backend, user, query) ?? [];

  // Without a found record, the link's stored label remains, url is empty and available is false.
  const described = ({ type, id, label }: ResourceLink, found?: Resource): AgentProjectResource => ({
    type,
    id,
    label: found?.label ?? label,
    kind: adapters.get(type)?.kind ?? "",
    url: found?.url ?? "",
    available: found !== undefined,
  });

  return {
    locate,
    search,
    find(user: number, name: Pick<ResourceLink, "type" | "id">): Resource {
      const found = locate(user, name);
      if (!found) throw notFound("资料不存在或已被删除");
      return found;
    },
    /** As the record is now. */
    show: (user: number, link: ResourceLink) => described(link, locate(user, link)),
    page(user: number, type: AgentResourceType, query: string, offset: number): AgentResourceSearchResult {
      const found = search(user, type, query);
      const end = offset + RESOURCE_PAGE_SIZE;
      const items = found.slice(offset, end).map((each) => ({
        ...described({ type, id: `${each.id}`, label: each.label }, each),
        excerpt: excerptOf(each.text()),
      }));
      // With a page size of 20, offset 20 and 40 hits, end is 40 and hasMore is false.
      return { items, hasMore: end < found.length };
    },
  };
}
