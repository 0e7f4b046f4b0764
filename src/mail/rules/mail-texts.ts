/*
 * Small texts and tests for showing mails and accounts, with a fallback where a name or subject is
 * empty.
 */
import type { EmailRow, MailAccount } from "common/mail";
import { isSameDay } from "date-fns";
import { formatClock, formatDate } from "@/core/format/dates";

export const DEFAULT_COLOR = "#3b82f6";
/**
 * Shared by isImportant and the query of the important view, so that the badge and the list agree.
 */
export const IMPORTANT_FROM = 4;

export const isImportant = (mail: EmailRow) => (mail.ai_priority ?? 0) >= IMPORTANT_FROM;
export const senderLabel = (mail: EmailRow) => mail.from_name || mail.from_address || "未知发件人";
export const subjectLabel = (mail: EmailRow) => mail.subject || "无主题邮件";
export const starLabel = (mail: EmailRow) => (mail.is_starred ? "取消星标" : "添加星标");
export const accountLabel = (account: MailAccount) => account.display_name || account.email;
/**
 * 999 stays a number; 1000 becomes “999+”.
 */
export const cappedCount = (count: number) => (count > 999 ? "999+" : count);

export const mailListTime = (date: string, now = new Date()) =>
  isSameDay(date, now) ? formatClock(date) : formatDate(date, "MM-dd");
