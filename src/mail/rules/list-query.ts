/*
 * Translates the filters of the address into the parameters of a mail request, for a page of the
 * list or for the members of one group. It also works out where the next page starts.
 */
import type { EmailRow } from "common/mail";
import { formatDate } from "@/core/format/dates";
import type { MailFilters } from "./address";
import { IMPORTANT_FROM } from "./mail-texts";
import type { MailAssistantView } from "./views";

export const PAGE_SIZE = 50;
const GROUP_SIZE = 200;

/**
 * The aggregate view needs an aggregateId here; without one the list shows rules, which isOverview
 * tells.
 */
function viewKeys({ view, aggregateId }: MailFilters, now: Date): Record<string, string> {
  if (view === "unread") return { is_read: "0" };
  if (view === "starred") return { is_starred: "1" };
  if (view === "important") return { priority_min: String(IMPORTANT_FROM) };
  if (view === "attachments") return { has_attachment: "1" };
  if (view === "today") return { date_from: formatDate(now, "yyyy-MM-dd") };
  return view === "aggregate" ? { aggregate_rule_id: String(aggregateId) } : {};
}

/**
 * A filter that is off is an empty string, and spreading that adds no key.
 */
const filterKeys = (filters: MailFilters, now = new Date()) => ({
  ...(filters.account && { account_id: filters.account }),
  ...(filters.category && { category: filters.category }),
  ...viewKeys(filters, now),
  ...(filters.search && { search: filters.search }),
});

export const pageQuery = (filters: MailFilters, offset: number, now?: Date) => ({
  limit: PAGE_SIZE,
  offset,
  ...filterKeys(filters, now),
});

/**
 * The filters come last, so in the aggregate view their own rule id would replace ruleId.
 */
export const groupQuery = (filters: MailFilters, ruleId: number) => ({
  aggregate_rule_id: ruleId,
  limit: GROUP_SIZE,
  ...filterKeys(filters),
});

/** A mail that was read or unstarred stays on screen, but has left the server's list and must not be counted. */
export function nextOffset(loaded: readonly EmailRow[], view: MailAssistantView) {
  // With 50 loaded and 3 of them read since, the next page starts at 47; at 50 it would skip 3
  // unread mails.
  if (view === "unread") return loaded.filter((mail) => !mail.is_read).length;
  if (view === "starred") return loaded.filter((mail) => mail.is_starred).length;
  return loaded.length;
}
