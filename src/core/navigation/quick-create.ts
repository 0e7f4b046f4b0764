import { CalendarPlus, ListPlus, type LucideIcon, NotebookPen, StickyNote } from "lucide-react";

interface QuickCreateAction {
  /** The value of the route's `compose` key, on which the page opens its composer. */
  kind: "todo" | "note" | "cloud-note" | "event";
  to: string;
  label: string;
  icon: LucideIcon;
  /** Classes of the icon's tile. */
  tint: string;
}

export const QUICK_CREATE_ACTIONS: readonly QuickCreateAction[] = [
  { kind: "todo", to: "/todos", label: "添加待办", icon: ListPlus, tint: "bg-accent-soft text-accent" },
  { kind: "note", to: "/notes", label: "新建随手记", icon: StickyNote, tint: "bg-warning-soft text-warning" },
  {
    kind: "cloud-note",
    to: "/cloud-notes",
    label: "写云笔记",
    icon: NotebookPen,
    tint: "bg-success-soft text-success",
  },
  {
    kind: "event",
    to: "/calendar",
    label: "新建日程",
    icon: CalendarPlus,
    tint: "bg-danger-soft text-danger",
  },
];
