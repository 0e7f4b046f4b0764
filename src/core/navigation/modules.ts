import {
  BookOpen,
  Cake,
  CalendarDays,
  Grid2x2,
  KeyRound,
  Layers,
  LibraryBig,
  ListTodo,
  type LucideIcon,
  Mail,
  NotebookText,
  Repeat,
  Sparkles,
  StickyNote,
} from "lucide-react";

export interface NavModule {
  key: string;
  label: string;
  icon: LucideIcon;
  to: string;
  group: string;
  /** Cannot be hidden from the sidebar. */
  required?: boolean;
  desktopLabel?: string;
  desktopTo?: string;
  desktopIcon?: LucideIcon;
  desktopOnly?: boolean;
}

export const NAV_MODULES: readonly NavModule[] = [
  { key: "agent", label: "Agent", icon: Sparkles, to: "/agent", group: "Agent", required: true },
  { key: "todos", label: "待办清单", icon: ListTodo, to: "/todos", group: "任务与日程" },
  { key: "matrix", label: "四象限", icon: Grid2x2, to: "/matrix", group: "任务与日程" },
  { key: "calendar", label: "日历", icon: CalendarDays, to: "/calendar", group: "任务与日程" },
  { key: "anniversaries", label: "纪念日", icon: Cake, to: "/anniversaries", group: "任务与日程" },
  { key: "habits", label: "习惯", icon: Repeat, to: "/habits", group: "任务与日程" },
  { key: "notes", label: "随手记", icon: StickyNote, to: "/notes", group: "笔记" },
  { key: "cloud-notes", label: "云笔记", icon: NotebookText, to: "/cloud-notes", group: "笔记" },
  { key: "mail", label: "邮箱", icon: Mail, to: "/mail/inbox", group: "邮箱" },
  { key: "reading", label: "读书", icon: BookOpen, to: "/reading", group: "读书" },
  { key: "knowledge-bases", label: "知识库", icon: LibraryBig, to: "/knowledge-bases", group: "知识" },
  { key: "knowledge", label: "知识整理", icon: Layers, to: "/knowledge", group: "知识" },
  { key: "passwords", label: "密码管理", icon: KeyRound, to: "/passwords", group: "工具" },
];

export const NAV_GROUP_ORDER: readonly string[] = [
  "Agent",
  "任务与日程",
  "笔记",
  "邮箱",
  "读书",
  "知识",
  "工具",
];

export const DESKTOP_NAV_MODULES: readonly NavModule[] = NAV_MODULES.map((module) => ({
  ...module,
  label: module.desktopLabel ?? module.label,
  to: module.desktopTo ?? module.to,
  icon: module.desktopIcon ?? module.icon,
}));

export const MOBILE_NAV_MODULES: readonly NavModule[] = NAV_MODULES.filter((module) => !module.desktopOnly);

/** The module whose page a path belongs to: the one with the longest route that holds the path. */
export function moduleAtPath(modules: readonly NavModule[], path: string): NavModule | undefined {
  return modules
    .filter(({ to }) => path === to || path.startsWith(`${to}/`))
    .reduce<NavModule | undefined>(
      (best, module) => (best && best.to.length >= module.to.length ? best : module),
      undefined,
    );
}
