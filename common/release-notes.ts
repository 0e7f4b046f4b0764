export interface ReleaseNote {
  version: string;
  /** yyyy-MM-dd */
  date: string;
  notes: readonly string[];
}

/** Newest first. The first row is the running version, so every release begins with a row here. */
export const RELEASE_NOTES: readonly ReleaseNote[] = [
  {
    version: "13.28.1",
    date: "2026-12-26",
    notes: [
      "首个版本：待办清单、四象限、日历、纪念日和习惯，待办可以离线修改。",
      "随手记、云笔记、知识整理与知识库、读书，以及全局搜索。",
      "通过 IMAP 和 SMTP 收发邮件；Agent 可以读取和处理你自己的内容。",
      "支持手机和深色外观。",
    ],
  },
];

/** The version that a server hands out. */
export interface ServerVersion {
  version?: string;
  notes?: string;
}
