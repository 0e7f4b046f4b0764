import { X } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes";
import type { Tone } from "./tones";

interface ChipProps {
  children: ReactNode;
  icon?: ReactNode;
  /** A colour of the user's own choice, shown as a dot. */
  color?: string;
  tone?: Tone;
  /** Gives the chip a button that takes it away; the text is the button's name. */
  removeLabel?: string;
  onRemove?: () => void;
  className?: string;
}

export function Chip({ children, icon, color, tone = "plain", removeLabel, onRemove, className }: ChipProps) {
  return (
    <span
      data-tone={tone}
      className={classes(
        "kit-tone inline-flex h-5 max-w-full items-center gap-1 rounded-sm px-1.5 text-xs",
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
