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
    notes: ["首个版本：待办清单、四象限、随手记和全局搜索，支持手机、深色外观和离线修改待办。"],
  },
];

/** The version that a server hands out. */
export interface ServerVersion {
  version?: string;
  notes?: string;
}
