/*
 * Holds a user's mail rules and the switches of the assistant, and tests a mail against one rule.
 * The object that createMailRules returns reads and writes two collections of one backend, with
 * the owner as the first argument throughout. Changing or removing a rule goes through a lookup
 * that throws before anything is written if that owner has no such rule. Matching is a pure
 * function apart from this storage, so it needs no backend.
 */
import type { MailAISwitches, MailRule } from "common/mail";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { notFound } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";

type RuleFields = Omit<MailRule, "id">;

const RULES = defineKind<RuleFields & Stored>("mail-rule");
const SWITCHES = defineKind<{ switches: MailAISwitches } & Stored>("mail-ai-switches");

const DEFAULT_SWITCHES: MailAISwitches = {
  auto_classify: true,
  auto_summarize: true,
  auto_reply_enabled: false,
};

export interface RuledMail {
  sender: string;
  subject: string;
  body: string;
  category: string | null;
}

/**
 * A category must be equal, and null meets none; the other conditions look for a part of the text
 * in either case, so "Invoice" meets the subject "Your INVOICE 12". An empty value there meets
 * every mail.
 */
export function meetsRule({ condition_type, condition_value }: RuleFields, mail: RuledMail): boolean {
  if (condition_type === "category_is") return mail.category === condition_value;
  const texts = { sender_contains: mail.sender, subject_contains: mail.subject, body_contains: mail.body };
  return texts[condition_type].toLowerCase().includes(condition_value.toLowerCase());
}

/** What the user has told the assistant to do with new mail. */
export function createMailRules({ data }: Backend) {
  const rules = data.collection(RULES);
  const stored = onePerOwner(data.collection(SWITCHES), { switches: DEFAULT_SWITCHES });

  function known(owner: number, id: number) {
    if (!rules.get(owner, id)) throw notFound("规则不存在或已被删除");
    return id;
  }

  const switches = (owner: number) => stored.read(owner).switches;

  return {
    list: (owner: number): readonly MailRule[] => rules.list(owner),
    find: (owner: number, id: number): MailRule | undefined => rules.get(owner, id),
    add: (owner: number, rule: RuleFields): MailRule => rules.insert(owner, rule),
    change: (owner: number, id: number, rule: RuleFields): MailRule =>
      rules.update(owner, known(owner, id), rule),
    remove: (owner: number, id: number) => rules.remove(owner, known(owner, id)),
    switches,
    // Merges over the current switches, so a switch that is not named keeps its value.
    setSwitches: (owner: number, changes: Partial<MailAISwitches>) =>
      stored.change(owner, { switches: { ...switches(owner), ...changes } }),
  };
}
