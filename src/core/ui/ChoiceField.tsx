import { ChevronDown } from "lucide-react";
import { classes } from "./classes";
import { Select } from "./Select";

interface ChoiceFieldProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly { value: Value; label: string }[];
  disabled?: boolean;
  onChange(value: Value): void;
  /** The list is opened. Browsers tell nothing when its value is chosen again. */
  onOpen?(): void;
  className?: string;
}

const OPENING_KEYS = /^(?: |Enter|F4|Arrow.+)$/;

/** One of a few values. The system's list lies unseen over the chosen one, which is as wide as its text. */
export function ChoiceField<Value extends string>(props: ChoiceFieldProps<Value>) {
  const { label, value, options, disabled, onChange, onOpen, className } = props;
  return (
    <span
      className={classes(
        "kit-quiet-field relative flex min-w-0 items-center gap-1 has-focus-visible:outline-2 has-focus-visible:outline-accent/40 has-disabled:bg-transparent has-disabled:text-faint",
        className,
      )}
    >
      <span aria-hidden className="truncate">
        {options.find((option) => option.value === value)?.label}
      </span>
      <ChevronDown size={14} className="shrink-0 text-faint" />
      <Select
        look="unseen"
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value as Value)}
        onClick={onOpen}
        onKeyDown={({ key }) => OPENING_KEYS.test(key) && onOpen?.()}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </span>
  );
}
