import { Button } from "@/core/ui";

interface ChoicesProps<Value> {
  label: string;
  hideLabel?: boolean;
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange(value: NoInfer<Value>): void;
}

/** A row of buttons, one of them pressed. */
export function Choices<Value extends string>({
  label,
  hideLabel,
  options,
  value,
  onChange,
}: ChoicesProps<Value>) {
  return (
    <fieldset className="flex flex-wrap gap-1">
      <legend className={hideLabel ? "sr-only" : "mb-1 font-medium text-muted text-sm"}>{label}</legend>
      {options.map((option) => (
        <Button
          key={option.value}
          kind="quiet"
          aria-pressed={option.value === value}
          className="aria-pressed:bg-accent-soft aria-pressed:text-accent"
          onClick={() => option.value !== value && onChange(option.value)}
        >
          {option.label}
        </Button>
      ))}
    </fieldset>
  );
}
