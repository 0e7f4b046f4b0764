import { type InfiniteData, replaceEqualDeep } from "@tanstack/react-query";
import type { ThreadListItem, ThreadListPage } from "common/webmail";

type List = InfiniteData<Pick<ThreadListPage, "threads">> | undefined;

const MOST_KNOWN = 2000;
const known = new Map<string, unknown>();

/** The object in which this content was seen before. */
function shared<Value>(value: Value): Value {
  const content = JSON.stringify(value);
  if (known.size >= MOST_KNOWN) known.clear();
  if (!known.has(content)) known.set(content, value);
  return known.get(content) as Value;
}

function shareParts({ summary }: ThreadListItem) {
  const { latest } = summary;
  summary.labels = shared(summary.labels);
  latest.sender = shared(latest.sender);
  latest.to = shared(latest.to);
}

/**
 * How a list takes over an answer. Its thousands of rows name the same few people and labels again and again: equal
 * ones become one object.
 */
export function shareRows(before: unknown, now: unknown) {
  const knownPages = (before as List)?.pages ?? [];
  for (const page of (now as List)?.pages ?? [])
    if (!knownPages.includes(page)) page.threads.forEach(shareParts);
  return replaceEqualDeep(before, now);
}
