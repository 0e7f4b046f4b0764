/*
 * Lists the mail folders in a fixed order and derives those of the unified mailbox from them. A
 * folder belongs to the unified set by having a title in `unifiedListTitles`, and takes its id,
 * icon and place from `accountFolders`.
 */
import {
  Archive,
  Clock,
  FilePen,
  Flag,
  Inbox,
  type LucideIcon,
  MailOpen,
  OctagonAlert,
  Send,
  Trash2,
} from "lucide-react";

export interface Folder {
  /** The last piece of "/mail/…", and the `folder` key of "/mail/unified". */
  id: string;
  label: string;
  icon: LucideIcon;
}

export const accountFolders: Folder[] = [
  { id: "inbox", label: "收件箱", icon: Inbox },
  { id: "unread", label: "未读邮件", icon: MailOpen },
  { id: "starred", label: "红旗邮件", icon: Flag },
  { id: "draft", label: "草稿箱", icon: FilePen },
  { id: "sent", label: "已发送", icon: Send },
  { id: "archive", label: "存档", icon: Archive },
  { id: "snoozed", label: "已延后", icon: Clock },
  { id: "spam", label: "垃圾邮件", icon: OctagonAlert },
  { id: "bin", label: "回收站", icon: Trash2 },
];

export const unifiedListTitles: Record<string, string> = {
  inbox: "所有收件箱",
  unread: "所有未读",
  starred: "所有红旗",
  draft: "所有草稿箱",
  sent: "所有已发送",
};

/**
 * An empty array makes `flatMap` drop the folder: "inbox" keeps its icon and gets the label
 * "所有收件箱", while "archive" has no title and falls out. Of the nine folders five remain.
 */
export const unifiedFolders: Folder[] = accountFolders.flatMap((folder) => {
  const label = unifiedListTitles[folder.id];
  return label ? { ...folder, label } : [];
});
