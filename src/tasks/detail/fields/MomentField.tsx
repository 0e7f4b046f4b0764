import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { classes } from "@/core/ui";
import { QUIET_FIELD } from "./quietField";

interface MomentFieldProps
  extends Omit<ComponentProps<"input">, "type" | "value" | "defaultValue" | "onChange" | "onBlur"> {
  type: "date" | "time";
  /** "yyyy-MM-dd" or "HH:mm", or empty. */
  value: string;
  onChange(value: string): void;
}

/** A year that is being typed passes 2, 20 and 202 on its way. */
const isHalfTyped = ({ validity, type, value }: HTMLInputElement) =>
  validity.badInput || (type === "date" && value !== "" && value < "1000");

/** A date or a time. Says nothing while it holds only half of one. */
export function MomentField({ value, onChange, className, ...rest }: MomentFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (field.current && field.current.value !== value) field.current.value = value;
  }, [value]);
  return (
    <input
      {...rest}
      ref={field}
      defaultValue={value}
      onChange={({ target }) => {
        if (!isHalfTyped(target)) onChange(target.value);
      }}
      onBlur={({ target }) => {
        if (isHalfTyped(target)) target.value = value;
      }}
      className={classes(
        QUIET_FIELD,
        "[&::-webkit-calendar-picker-indicator]:opacity-60",
        value ? "text-ink" : "text-faint",
        className,
      )}
    />
  );
}
