import type { ComponentProps } from "react";
import { classes } from "./classes";

/** The children are the label; without them give `aria-label`. The classes go to the label, the rest to the input. */
interface ToggleProps extends Omit<ComponentProps<"input">, "type" | "onChange" | "ref"> {
  onChange?(checked: boolean): void;
}

interface CheckboxProps extends ToggleProps {
  /** Some of what it stands for is ticked. */
  indeterminate?: boolean;
}

export function Checkbox({ children, className, onChange, indeterminate = false, ...rest }: CheckboxProps) {
  return (
    <label className={classes("kit-toggle", className)}>
      <input
        {...rest}
        ref={(input) => {
          if (input) input.indeterminate = indeterminate;
        }}
        type="checkbox"
        className="kit-checkbox"
        onChange={({ target }) => onChange?.(target.checked)}
      />
      {children}
    </label>
  );
}

/** For a setting that takes effect at once. It stands after its label. */
export function Switch({ children, className, onChange, ...rest }: ToggleProps & { checked: boolean }) {
  return (
    <label className={classes("kit-toggle", className)}>
      {children && <span className="min-w-0 flex-1">{children}</span>}
      <input
        {...rest}
        type="checkbox"
        role="switch"
        aria-checked={rest.checked}
        className="kit-switch"
        onChange={({ target }) => onChange?.(target.checked)}
      />
    </label>
  );
}
