/*
 * The three orders of the mail list, each with its label, its comparison and the order that
 * follows it, so a single button can step round them.
 */
import type { EmailRow } from "common/mail";

type Compare = (one: EmailRow, other: EmailRow) => number;

const newestFirst: Compare = (one, other) => Date.parse(other.date) - Date.parse(one.date);

export type SortOrder = "newest" | "oldest" | "unread";

export const SORT_ORDERS: Record<SortOrder, { label: string; next: SortOrder; compare: Compare }> = {
  newest: { label: "最新优先", next: "oldest", compare: newestFirst },
  oldest: { label: "最早优先", next: "unread", compare: (one, other) => newestFirst(other, one) },
  unread: {
    label: "未读优先",
    next: "newest",
    // is_read is 0 or 1, so unread mails come first; equal values give 0 and leave the choice to
    // the date.
    compare: (one, other) => one.is_read - other.is_read || newestFirst(one, other),
  },
};

/**
 * Sorts a copy and keeps ties in place, so the stored list is not disturbed.
 */
export const sortMails = (mails: readonly EmailRow[], order: SortOrder) =>
  mails.toSorted(SORT_ORDERS[order].compare);
