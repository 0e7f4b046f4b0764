/*
 * Keeps each user's aggregate rules and works out which inbox mails fall under them. Only the rule
 * itself is stored: its mails and counts are queried anew whenever it is presented, so they follow
 * the inbox without any upkeep. Access by id goes through one lookup that turns an unknown rule
 * into a not-found error.
 */
import { type MailAggregateRule, type MailAggregateRuleInput, matchesAggregateRule } from "common/mail";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { notFound, Refusal } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { mailEngine } from "../engine";
import { holdsText } from "./conditions";

type StoredRule = MailAggregateRuleInput & Stored;

const AGGREGATE_RULES = defineKind<StoredRule>("mail-aggregate-rule");

export function createAggregateRules(backend: Backend) {
  const rules = backend.data.collection(AGGREGATE_RULES);
  const { store } = mailEngine(backend);

  /** In all inboxes. The query only narrows; the client's own rule decides, so that both group alike. */
  function mailsOf(owner: number, rule: StoredRule) {
    // The column comes from two fixed names, while the user's text travels in the bound values.
    const { sql, values } = holdsText(
      [rule.match_type === "sender" ? "sender_address" : "subject"],
      rule.match_value,
    );
    // The owner fills the first placeholder, so the values of the condition must follow it. The
    // sender column is renamed to the field that the shared matching function reads.
    return store
      .all<{ id: number; unread: number; from_address: string; subject: string }>(
        `SELECT id, unread, sender_address AS from_address, subject FROM messages
         WHERE owner = ? AND place = 'inbox' AND ${sql}`,
        owner,
        ...values,
      )
      .filter((mail) => matchesAggregateRule(rule, mail));
  }

  function present(owner: number, rule: StoredRule): MailAggregateRule {
    const { id, name, match_type, match_value } = rule;
    const mails = mailsOf(owner, rule);
    const unread_count = mails.filter(({ unread }) => unread).length;
    return { id, name, match_type, match_value, mail_count: mails.length, unread_count };
  }

  function find(owner: number, id: number) {
    const rule = rules.get(owner, id);
    if (!rule) throw notFound("聚合规则不存在或已被删除");
    return rule;
  }

  return {
    // Runs one message query per rule.
    list: (owner: number) => rules.list(owner).map((rule) => present(owner, rule)),
    mailIds: (owner: number, id: number) => mailsOf(owner, find(owner, id)).map((mail) => mail.id),
    add(owner: number, input: MailAggregateRuleInput) {
      // Case is ignored, so "Ann@x" and "ann@x" are the same rule, but only within one match type:
      // a sender rule and a subject rule may share their text.
      const sameAs = (rule: StoredRule) =>
        rule.match_type === input.match_type &&
        rule.match_value.toLowerCase() === input.match_value.toLowerCase();
      // A second one could never show: the first rule that matches takes the mail.
      const known = rules.list(owner).find(sameAs);
      if (known) throw new Refusal(409, `“${known.name}”已经聚合`);
      return present(owner, rules.insert(owner, input));
    },
    remove: (owner: number, id: number) => rules.remove(owner, find(owner, id).id),
  };
}
