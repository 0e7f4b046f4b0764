/*
 * Draws one navigation entry as a full-width button with an icon, a label and an optional count.
 * It keeps no state: the parent says which row is current and what a press does.
 */
import type { ReactNode } from "react";
import { classes } from "@/core/ui";

interface FolderRowProps {
  icon: ReactNode;
  label: string;
  title?: string;
  /** Left out when 0. */
  count?: number | string;
  isCurrent: boolean;
  className?: string;
  onClick(): void;
}

/**
 * The count is tested for truth, so a missing count, 0 and an empty string draw nothing, while the
 * string "0" would be shown.
 */
export const FolderRow = ({ icon, label, title, count, isCurrent, className, onClick }: FolderRowProps) => (
  <button
    type="button"
    title={title}
    aria-current={isCurrent ? "page" : undefined}
    onClick={onClick}
    className={classes(
      "-outline-offset-2 flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm transition-colors",
      isCurrent ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover active:bg-pressed",
      className,
    )}
  >
    <span className={classes("flex shrink-0", !isCurrent && "text-muted")}>{icon}</span>
    <span className="min-w-0 flex-1 truncate">{label}</span>
    {Boolean(count) && <span className="font-normal text-faint text-xs tabular-nums">{count}</span>}
  </button>
);
