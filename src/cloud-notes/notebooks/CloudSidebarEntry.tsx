/*
 * Draws the row that the fixed entries, groups, notebooks and tags share: a button across its
 * whole width, with an optional count and menu. Callers pass drag and drop handlers as plain div
 * attributes, so these work on the row as a whole. Whether the menu is open is known only here.
 */
import { Ellipsis } from "lucide-react";
import { type ComponentProps, type ReactNode, useRef, useState } from "react";
import { classes, IconButton, Menu } from "@/core/ui";
import { DROP_LOOK } from "./dragging";

/**
 * A className passed in has no effect, as the row sets its own after the other attributes.
 */
interface CloudSidebarEntryProps extends ComponentProps<"div"> {
  icon: ReactNode;
  label: string;
  /**
   * Left out when undefined, while 0 is shown.
   */
  count?: number;
  countLabel?: string;
  active?: boolean;
  /**
   * May replace the type and aria-current set here, but not the classes. Those stretch the
   * button's click area over the row; the menu button is positioned so that it stays above it.
   */
  button: ComponentProps<"button">;
  /**
   * Called only while the menu is open. The items get the close function and must call it
   * themselves.
   */
  menu?: { label: string; items(close: () => void): ReactNode };
}

/** A row of the notebook pane. */
export function CloudSidebarEntry(props: CloudSidebarEntryProps) {
  const { icon, label, count, countLabel, active, button, menu, ...rest } = props;
  // The menu is anchored to this button, which fades out rather than leaving the layout, so the
  // keyboard can still reach it.
  const opener = useRef<HTMLButtonElement>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const close = () => setMenuOpen(false);
  return (
    <div
      {...rest}
      className={classes(
        "group relative flex h-8 shrink-0 items-center rounded-md text-sm max-md:h-11",
        active ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover",
        DROP_LOOK,
      )}
    >
      <button
        type="button"
        aria-current={active || undefined}
        {...button}
        className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-2 text-left -outline-offset-2 after:absolute after:inset-0"
      >
        <span className={classes("shrink-0", !active && "text-muted")}>{icon}</span>
        <span className="truncate">{label}</span>
      </button>
      {menu && (
        <IconButton
          ref={opener}
          size="sm"
          label={menu.label}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          className="relative pointer-fine:opacity-0 focus-visible:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100"
          onClick={() => setMenuOpen(!isMenuOpen)}
        >
          <Ellipsis size={14} />
        </IconButton>
      )}
      {count !== undefined && (
        <span
          role="note"
          aria-label={countLabel}
          className="pr-2 pl-1 font-normal text-muted text-xs tabular-nums"
        >
          {count}
        </span>
      )}
      {menu && isMenuOpen && (
        <Menu anchor={opener} label={menu.label} onClose={close}>
          {menu.items(close)}
        </Menu>
      )}
    </div>
  );
}
