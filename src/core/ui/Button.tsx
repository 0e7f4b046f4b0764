import type { ComponentProps, ReactNode } from "react";
import { classes } from "./classes";
import { Spinner } from "./Spinner";

type Kind = "primary" | "plain" | "quiet" | "danger";

const KINDS: Record<Kind, string> = {
  primary: "bg-accent text-on-accent hover:bg-accent-hover active:brightness-95 disabled:bg-accent",
  plain: "border border-line-strong bg-raised text-ink hover:bg-hover active:bg-pressed disabled:bg-raised",
  quiet:
    "text-muted hover:bg-hover hover:text-ink active:bg-pressed disabled:bg-transparent disabled:text-muted",
  danger: "text-danger hover:bg-danger-soft active:brightness-95 disabled:bg-transparent",
};

export interface ButtonProps extends ComponentProps<"button"> {
  kind?: Kind;
  size?: "sm" | "md" | "lg";
  icon?: ReactNode;
  /** Shows a spinner in place of the icon and takes no clicks. */
  busy?: boolean;
}

const SIZES = {
  sm: "h-7 px-2 text-sm max-md:h-11",
  md: "h-8 px-3 text-sm max-md:h-11",
  lg: "h-10 px-4 text-base max-md:h-12",
};

/** The classes of a button, also for a link that should look like one. */
export const buttonLook = (kind: Kind = "plain", size: keyof typeof SIZES = "md") =>
  classes(
    "inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md font-medium transition-colors disabled:opacity-50",
    SIZES[size],
    KINDS[kind],
  );

export function Button({
  kind = "plain",
  size = "md",
  icon,
  busy,
  children,
  className,
  disabled,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classes(buttonLook(kind, size), className)}
    >
      {busy ? <Spinner size={14} /> : icon}
      {children}
    </button>
  );
}

export interface IconButtonProps extends ComponentProps<"button"> {
  /** The accessible name, also the tooltip unless `title` is given. */
  label: string;
  active?: boolean;
  size?: "sm" | "md";
}

export function IconButton({
  label,
  active,
  size = "md",
  className,
  title,
  children,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={active}
      title={title ?? label}
      {...rest}
      className={classes(
        "inline-flex shrink-0 items-center justify-center rounded-md transition-colors hover:bg-hover active:bg-pressed disabled:bg-transparent disabled:opacity-50 max-md:size-11",
        size === "sm" ? "size-6" : "size-8",
        active ? "bg-accent-soft text-accent" : "text-muted hover:text-ink",
        className,
      )}
    >
      {children}
    </button>
  );
}
