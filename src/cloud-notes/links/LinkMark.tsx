import { CalendarDays, Circle, CircleCheck } from "lucide-react";
import type { LinkItem } from "./link-items";

export function LinkMark({ item: { type, completed, color } }: { item: LinkItem }) {
  if (type === "event") return <CalendarDays size={16} className="shrink-0 text-accent" style={{ color }} />;
  if (completed) return <CircleCheck size={16} aria-label="已完成" className="shrink-0 text-success" />;
  return <Circle size={16} className="shrink-0 text-faint" />;
}
