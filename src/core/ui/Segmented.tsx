import type { LucideIcon } from "lucide-react";
import { classes } from "./classes";

interface SegmentedProps<Value> {
  label: string;
  options: readonly { value: Value; label: string; icon?: LucideIcon }[];
  value: Value;
  onChange(value: Value): void;
  disabled?: boolean;
  className?: string;
}

/** A few ways to show the same thing, one of them chosen. In a narrow container the icons stand alone. */
export function Segmented<Value>(props: SegmentedProps<Value>) {
  const { label, options, value, onChange, disabled, className } = props;
  return (
    <fieldset
      aria-label={label}
      disabled={disabled}
      className={classes("flex shrink-0 rounded-md bg-hover p-0.5", className)}
    >
      {options.map(({ icon: Icon, ...option }) => (
        <button
          key={option.label}
          type="button"
          aria-pressed={option.value === value}
          aria-label={option.label}
          title={option.label}
          // On phones it takes presses a little beyond what is drawn.
          className="relative flex h-6 flex-auto items-center justify-center gap-1.5 whitespace-nowrap rounded-sm px-2 text-muted text-sm transition-colors hover:text-ink aria-pressed:bg-raised aria-pressed:text-ink aria-pressed:shadow-xs max-md:h-8 max-md:after:absolute max-md:after:-inset-y-1.5 max-md:after:inset-x-0 dark:aria-pressed:bg-line-strong"
          onClick={() => onChange(option.value)}
        >
          {Icon && <Icon size={14} strokeWidth={1.75} aria-hidden="true" />}
          <span className={Icon && "@max-sm:hidden"}>{option.label}</span>
        </button>
      ))}
    </fieldset>
  );
}
