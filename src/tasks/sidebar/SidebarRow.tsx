import { type HTMLAttributes, type ReactNode, useEffect, useRef } from "react";
import { classes } from "@/core/ui";
import { RenameField, type RenameFieldProps } from "../list/RenameField";

/** What else is given, such as drag handlers, goes to the row's outer element. */
interface SidebarRowProps extends Omit<HTMLAttributes<HTMLDivElement>, "onClick" | "title"> {
  icon: ReactNode;
  label: string;
  title?: string;
  /** Stands after the name. */
  mark?: ReactNode;
  /** Left out when 0. */
  count?: number;
  isCurrent?: boolean;
  /** Of the bar that marks the current row. */
  color?: string;
  /** For a row that folds what is below it. */
  isOpen?: boolean;
  /** In place of the name while it is being changed. */
  renaming?: RenameFieldProps | null | false;
  /**
   * Buttons that take the place of the count while the pointer or the keyboard is on the row, and on touch screens
   * while the row is the current one or open.
   */
  actions?: ReactNode;
  onClick(): void;
}

export function SidebarRow(props: SidebarRowProps) {
  const { icon, label, title, mark, count, isCurrent, color, isOpen, renaming, actions, onClick, ...row } =
    props;
  const button = useRef<HTMLButtonElement>(null);
  const isRenaming = Boolean(renaming);

  useEffect(() => {
    if (!isRenaming) return;
    return () => {
      if (document.activeElement === document.body) button.current?.focus({ preventScroll: true });
    };
  }, [isRenaming]);

  return (
    <div
      {...row}
      draggable={row.draggable && !isRenaming}
      className={classes(
        // Isolated, so that a new count has the browser paint this row alone.
        "group/row relative isolate flex h-8 items-center rounded-md text-sm transition-colors",
        isCurrent ? "bg-accent-soft font-medium text-accent" : "text-ink hover:bg-hover",
        row.className,
      )}
    >
      {isCurrent && (
        <span
          className="absolute left-0 h-4 w-[3px] rounded-full bg-accent"
          style={{ backgroundColor: color }}
        />
      )}
      {renaming ? (
        <span className="flex min-w-0 flex-1 items-center gap-2 pr-1 pl-2">
          {icon}
          <RenameField {...renaming} />
        </span>
      ) : (
        <button
          ref={button}
          type="button"
          title={title ?? label}
          aria-current={isCurrent ? "page" : undefined}
          aria-expanded={isOpen}
          onClick={onClick}
          className="-outline-offset-2 flex h-full min-w-0 flex-1 items-center gap-2 rounded-md pr-2 pl-2 text-left"
        >
          {icon}
          <span className="min-w-0 truncate">{label}</span>
          {mark}
          {Boolean(count) && (
            <span
              className={classes(
                "ml-auto shrink-0 font-normal text-faint text-xs tabular-nums",
                Boolean(actions) &&
                  "group-hover/row:hidden group-has-focus-visible/row:hidden pointer-coarse:group-has-[[aria-current],[aria-expanded=true]]/row:hidden",
              )}
            >
              {count}
            </span>
          )}
        </button>
      )}
      {actions && !renaming && (
        <span
          className={classes(
            "hidden shrink-0 pr-1 group-hover/row:flex pointer-coarse:group-has-[[aria-current],[aria-expanded=true]]/row:flex",
            // Tab drops the focus if its target is undisplayed for an instant, so a click's focus only clips them.
            "group-focus-within/row:flex pointer-fine:not-group-hover/row:not-group-has-focus-visible/row:sr-only",
          )}
        >
          {actions}
        </span>
      )}
    </div>
  );
}
