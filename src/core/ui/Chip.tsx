import { X } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes";

interface ChipProps {
  children: ReactNode;
  icon?: ReactNode;
  /** A colour of the user's own choice, shown as a dot. */
  color?: string;
  tone?: "plain" | "accent" | "danger" | "warning" | "success";
  /** Gives the chip a button that takes it away; the text is the button's name. */
  removeLabel?: string;
  onRemove?: () => void;
  className?: string;
}

const TONES = {
  plain: "bg-hover text-muted",
  accent: "bg-accent-soft text-accent",
  danger: "bg-danger-soft text-danger",
  warning: "bg-warning-soft text-warning",
  success: "bg-success-soft text-success",
};

export function Chip({ children, icon, color, tone = "plain", removeLabel, onRemove, className }: ChipProps) {
  return (
    <span
      className={classes(
        "inline-flex h-5 max-w-full items-center gap-1 rounded-sm px-1.5 text-xs",
        TONES[tone],
        className,
      )}
    >
      {color && <span className="size-1.5 shrink-0 rounded-full" style={{ backgroundColor: color }} />}
      {icon}
      <span className="truncate">{children}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={removeLabel}
          onClick={onRemove}
          className="relative -mr-0.5 rounded-sm after:absolute after:-inset-1 hover:text-ink max-md:after:-inset-2.5"
        >
          <X size={12} />
        </button>
      )}
    </span>
  );
}
