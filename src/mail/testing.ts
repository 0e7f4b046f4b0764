/*
 * Builds mails and rules with complete default fields, so that a test names only what matters to
 * it.
 */
import type { Email, MailAggregateRule } from "common/mail";

/** A higher id is an older mail. */
export const mailOf = (id: number, fields: Partial<Email> = {}): Email => ({
  id,
  account_id: 1,
  account_email: "me@example.com",
  account_color: "",
  from_name: "林晓",
  from_address: "lin@example.com",
  to_address: "me@example.com",
  subject: `邮件 ${id}`,
  snippet: "",
  date: new Date(Date.UTC(2025, 2, 1) - id * 60_000).toISOString(),
  is_read: 0,
  is_starred: 0,
  has_attachment: 0,
  body_html: "",
  body_text: "",
  remote_images: [],
  remote_image_count: 0,
  ...fields,
});

/**
 * The name repeats the match value and both counts start at 0; a test that needs other numbers
 * spreads the rule and overrides them.
 */
export const ruleOf = (
  id: number,
  match_type: "sender" | "subject",
  match_value: string,
): MailAggregateRule => ({
  id,
  name: match_value,
  match_type,
  match_value,
  mail_count: 0,
  unread_count: 0,
});
