/*
 * Names the views of the mail page and gives those with a folder entry their label and icon, in
 * the order they are listed.
 */
import { CircleAlert, Inbox, Layers, type LucideIcon, Mail, Paperclip, Star } from "lucide-react";

/** "today" has no control of its own: only an address leads to it. */
export type MailAssistantView =
  "aggregate" | "all" | "unread" | "important" | "starred" | "attachments" | "today";

export const MAIL_QUICK_FOLDERS: readonly { key: MailAssistantView; label: string; icon: LucideIcon }[] = [
  { key: "aggregate", label: "聚合管理", icon: Layers },
  { key: "all", label: "所有收件箱", icon: Inbox },
  { key: "unread", label: "未读邮件", icon: Mail },
  { key: "important", label: "重要邮件", icon: CircleAlert },
  { key: "starred", label: "星标邮件", icon: Star },
  { key: "attachments", label: "附件中心", icon: Paperclip },
];

/**
 * Without the entry that leads to rules instead of mails.
 */
export const FOLDERS_OF_MAIL = MAIL_QUICK_FOLDERS.filter(({ key }) => key !== "aggregate");

/**
 * Undefined for null, for an unknown key and for “today”, which readFilters therefore accepts by
 * itself before it looks here.
 */
export const quickFolderOf = (key: string | null) => MAIL_QUICK_FOLDERS.find((folder) => folder.key === key);
