import type { Level, Priority } from "./tasks";

/** Tags that say where a task came from. They are shown apart from the user's own. */
export const SOURCE_TAGS = ["微信", "飞书", "邮件", "云笔记", "Agent", "手动"] as const;

export const isSourceTag = (tag: string) => SOURCE_TAGS.some((source) => source === tag);

/** Client and server both know the inbox by this name. */
export const INBOX_NAME = "收集箱";

export const DEFAULT_TAG_COLOR = "#94a3b8";

/** The distinct items of a comma-separated text: tags, reminder codes. */
export const splitCodes = (text: string | null | undefined): string[] => [
  ...new Set(
    (text ?? "")
      .split(",")
      .map((item) => item.trim())
      .filter(Boolean),
  ),
];

type Flag = Level | null | undefined;

export function priorityOf(importance: Flag, urgency: Flag): Priority {
  if (importance === "high") return urgency === "high" ? "high" : "medium";
  return urgency === "high" ? "low" : "none";
}

export const quadrantOf = (priority: string | null | undefined): { importance: Level; urgency: Level } => ({
  importance: priority === "high" || priority === "medium" ? "high" : "low",
  urgency: priority === "high" || priority === "low" ? "high" : "low",
});
