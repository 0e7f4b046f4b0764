/** Mail as the main client knows it: single messages, their accounts, and the rules that work on them. */

type Flag = 0 | 1;

export interface MailAccount {
  id: number;
  email: string;
  display_name?: string;
  provider: string;
  color: string;
  is_active: boolean;
  unread_count: number;
  /** A text to show: "2025-03-01 10:00". */
  last_synced?: string;
  /** Why it is not what its server holds, or what the server has refused; and what the server itself said. */
  sync_error?: string;
  server_words?: string;
}

export interface MailAccountTest {
  success: boolean;
  message: string;
  /** What the mail server itself said to a failure. */
  details?: string;
}

export interface MailAccountInput {
  provider: string;
  email: string;
  display_name: string;
  username: string;
  password: string;
  imap_host: string;
  imap_port: number;
  smtp_host: string;
  smtp_port: number;
  imap_tls: boolean;
  smtp_tls: boolean;
  color: string;
}

export const MAIL_CATEGORY_KEYS = ["work", "personal", "ad", "notification", "finance", "social"] as const;
export type MailCategoryKey = (typeof MAIL_CATEGORY_KEYS)[number];

/** A mail as lists carry it. */
export interface EmailRow {
  id: number;
  account_id: number;
  account_email: string;
  account_color: string;
  from_name: string;
  from_address: string;
  to_address: string;
  subject: string;
  snippet: string;
  date: string;
  is_read: Flag;
  is_starred: Flag;
  has_attachment: Flag;
  ai_summary?: string;
  ai_category?: string;
  /** 4 and above is important. */
  ai_priority?: number;
}

export interface RemoteImageToken {
  token: string;
}

export interface MailDraftReply {
  draft_content: string;
}

export interface Email extends EmailRow {
  /** Sanitised, with a mark in place of each remote picture. */
  body_html: string;
  body_text: string;
  remote_images: RemoteImageToken[];
  /** May be more than there are tokens. */
  remote_image_count: number;
  /** Where its sender wants the answers, unless that is the address which it came from. */
  reply_to?: string;
  draft?: MailDraftReply;
}

export const TRANSLATION_TARGETS = ["auto", "zh-CN", "en", "ja", "ko", "fr"] as const;
export type TranslationTarget = (typeof TRANSLATION_TARGETS)[number];

export interface MailAggregateRuleInput {
  name: string;
  match_type: "sender" | "subject";
  match_value: string;
}

export interface MailAggregateRule extends MailAggregateRuleInput {
  id: number;
  mail_count: number;
  unread_count: number;
}

export function matchesAggregateRule(
  rule: Pick<MailAggregateRule, "match_type" | "match_value">,
  mail: Pick<EmailRow, "from_address" | "subject">,
): boolean {
  const wanted = rule.match_value.toLocaleLowerCase();
  return rule.match_type === "sender"
    ? mail.from_address.toLocaleLowerCase() === wanted
    : mail.subject.toLocaleLowerCase().includes(wanted);
}

export interface MailRuleInput {
  name: string;
  condition_type: "sender_contains" | "subject_contains" | "body_contains" | "category_is";
  condition_value: string;
  action: "auto_reply" | "mark_important" | "auto_classify";
  /** An empty reply text lets the AI write the reply. */
  action_value: string;
}

export interface MailRule extends MailRuleInput {
  id: number;
  is_active: Flag;
}

export interface MailAISwitches {
  auto_classify: boolean;
  auto_summarize: boolean;
  auto_reply_enabled: boolean;
}

export interface MailAIConfig extends MailAISwitches {
  configured: boolean;
}
