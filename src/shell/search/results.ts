import type { LucideIcon } from "lucide-react";
import { BookOpen, CalendarDays, ListTodo, Mail, StickyNote } from "lucide-react";

export type SearchType = "todo" | "note" | "event" | "reading" | "mail";
export type SearchFilter = "all" | SearchType;

/** One hit. */
export interface GlobalSearchResult {
  key: string;
  type: SearchType;
  title: string;
  /** The second line: where the hit comes from. */
  meta: string;
  path: string;
  score: number;
}

/** In the order of the chips. */
export const SEARCH_TYPE_LABELS: Record<SearchFilter, string> = {
  all: "全部",
  todo: "待办",
  note: "笔记",
  event: "日程",
  reading: "阅读",
  mail: "邮件",
};

export const SEARCH_TYPE_ICONS: Record<SearchType, LucideIcon> = {
  todo: ListTodo,
  note: StickyNote,
  event: CalendarDays,
  reading: BookOpen,
  mail: Mail,
};
