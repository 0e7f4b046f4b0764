/*
 * Draws one row of a navigation list as a button: an optional icon, a label that truncates when
 * space runs out, and an optional number at the right end.
 */
import type { ComponentProps, ReactNode } from "react";
import { classes } from "@/core/ui";

interface NavigationRowProps extends ComponentProps<"button"> {
  isCurrent: boolean;
  icon?: ReactNode;
  /**
   * Undefined leaves the number out, while 0 is still drawn.
   */
  count?: number;
}

/**
 * `rest` comes after `type` and `aria-current`, so a caller can override both, while `className`
 * is merged.
 */
export const NavigationRow = ({
  isCurrent,
  icon,
  count,
  children,
  className,
  ...rest
}: NavigationRowProps) => (
  <button
    type="button"
    aria-current={isCurrent || undefined}
    {...rest}
    className={classes(
      "-outline-offset-2 flex h-8 min-w-0 shrink-0 items-center gap-2 rounded-md px-2 text-left text-sm transition-colors max-md:h-11",
      isCurrent ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover active:bg-pressed",
      className,
    )}
  >
    {icon}
    <span className="min-w-0 flex-1 truncate">{children}</span>
    {count !== undefined && <span className="font-normal text-faint text-xs tabular-nums">{count}</span>}
  </button>
);
