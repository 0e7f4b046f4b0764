import { Check } from "lucide-react";
import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { classes } from "./classes";
import { type Anchor, Popover } from "./Popover";

interface MenuProps {
  anchor: Anchor;
  onClose(): void;
  label: string;
  align?: "start" | "end";
  priority?: number;
  children: ReactNode;
  className?: string;
}

/** Besides the commands also what else a menu holds, such as a select. */
const ITEMS = ":is(button, select):enabled";

/** A list of commands. Arrow keys, Home and End move; Tab leaves it. */
export function Menu({ anchor, onClose, label, align, priority, children, className }: MenuProps) {
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => {
    list.current?.querySelector<HTMLElement>(ITEMS)?.focus({ preventScroll: true });
  }, []);

  function onKeyDown(event: KeyboardEvent) {
    const items = [...(list.current?.querySelectorAll<HTMLElement>(ITEMS) ?? [])];
    const index = items.indexOf(document.activeElement as HTMLElement);
    const next = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: items.length - 1 }[event.key];
    if (event.key === "Tab") onClose();
    if (next === undefined || items.length === 0) return;
    event.preventDefault();
    event.stopPropagation();
    items[(next + items.length) % items.length]?.focus();
  }

  return (
    <Popover anchor={anchor} onClose={onClose} align={align} priority={priority} role="menu" label={label}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys move between the items inside */}
      <div ref={list} className={classes("min-w-44 p-1", className)} onKeyDown={onKeyDown}>
        {children}
      </div>
    </Popover>
  );
}

interface MenuItemProps {
  children: ReactNode;
  /** The accessible name, where it must say more than the text. */
  label?: string;
  icon?: ReactNode;
  /** Shown at the end of the row, such as a key. */
  hint?: ReactNode;
  danger?: boolean;
  disabled?: boolean;
  /** Makes the item a choice that is on or off. */
  checked?: boolean;
  onSelect(): void;
}

export function MenuItem({
  children,
  label,
  icon,
  hint,
  danger,
  disabled,
  checked,
  onSelect,
}: MenuItemProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: aria-checked is left out of a plain item
    <button
      type="button"
      role={checked === undefined ? "menuitem" : "menuitemcheckbox"}
      aria-label={label}
      aria-checked={checked}
      disabled={disabled}
      onClick={onSelect}
      className={classes(
        "flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm outline-none hover:bg-hover focus-visible:bg-pressed active:bg-pressed disabled:bg-transparent disabled:opacity-50 max-md:h-11",
        danger ? "text-danger" : "text-ink",
      )}
    >
      {icon && <span className={classes("shrink-0", !danger && "text-muted")}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="text-faint text-xs">{hint}</span>}
      {checked && <Check size={14} className="text-accent" />}
    </button>
  );
}

/** A line that holds a control, such as a select. A menu may hold items alone, so the control stands inside one. */
export const MenuRow = (props: ComponentProps<"div">) => <div role="menuitem" tabIndex={-1} {...props} />;

export const MenuSeparator = () => <hr className="my-1 border-line" />;
