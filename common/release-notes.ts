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
    date: "2026-11-06",
    notes: ["首个版本：任务、日历、笔记、阅读、知识库、邮箱和 Agent 在一处，也适合手机。"],
  },
];

/** The version that a server hands out. */
export interface ServerVersion {
  version?: string;
  notes?: string;
}
