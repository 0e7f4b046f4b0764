/*
 * Turns a sorted list of mails into what the list shows, single mails and groups by rule, and
 * prefills the form for a new rule from a mail.
 */
import {
  type EmailRow,
  type MailAggregateRule,
  type MailAggregateRuleInput,
  matchesAggregateRule,
} from "common/mail";
import { cutText } from "common/text";
import type { MailAssistantView } from "./views";

type MatchType = MailAggregateRule["match_type"];

export const MATCH_LABELS: Record<MatchType, { short: string; group: string; full: string }> = {
  sender: { short: "发件人", group: "同一发件人", full: "同一发件人" },
  subject: { short: "主题包含", group: "主题包含", full: "主题包含关键词" },
};

export type MailListEntry =
  { kind: "email"; mail: EmailRow } | { kind: "aggregate"; rule: MailAggregateRule; mails: EmailRow[] };

/** A group stands where its first member would. It also holds the mails that an earlier rule took first. */
export function groupByAggregateRules(
  sorted: readonly EmailRow[],
  view: MailAssistantView,
  rules: readonly MailAggregateRule[],
): MailListEntry[] {
  // Rules whose group already stands in the list; their further members add no entry.
  const placed = new Set<MailAggregateRule>();
  return sorted.flatMap((mail): MailListEntry[] => {
    // The first matching rule decides, so the order of the rules counts. The aggregate view is
    // never grouped.
    const rule = view !== "aggregate" && rules.find((rule) => matchesAggregateRule(rule, mail));
    if (!rule) return [{ kind: "email", mail }];
    if (placed.has(rule)) return [];
    placed.add(rule);
    return [{ kind: "aggregate", rule, mails: sorted.filter((other) => matchesAggregateRule(rule, other)) }];
  });
}

/**
 * Takes a whole run of prefixes at the start, with either colon: “Re: 回复：周报” becomes “周报”. A “re:”
 * further in stays.
 */
const REPLY_PREFIXES = /^(?:\s*(?:re|fwd?|回复|转发)\s*[:：])+/i;

/**
 * Without a mail the form is blank and set to sender, whatever type was asked for.
 */
export function prefilledRule(mail?: EmailRow, match_type: MatchType = "sender"): MailAggregateRuleInput {
  if (!mail) return { name: "", match_type: "sender", match_value: "" };
  if (match_type === "sender") {
    const name = mail.from_name || mail.from_address || "发件人邮件";
    return { name, match_type, match_value: mail.from_address };
  }
  const subject = mail.subject.replace(REPLY_PREFIXES, "").trim();
  // A subject made of prefixes alone leaves an empty match_value, which the user must fill in
  // before the rule can be created.
  return { name: cutText(subject, 40) || "主题聚合", match_type, match_value: cutText(subject, 80) };
}
