import { format, isThisYear } from "date-fns";
import { ChevronDown } from "lucide-react";
import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { classes } from "@/core/ui";
import { parseDay } from "../../rules/dates";
import { QUIET_FIELD } from "./quiet-field";

interface MomentFieldProps extends Pick<ComponentProps<"input">, "min" | "max" | "disabled" | "onFocus"> {
  type: "date" | "time";
  label: string;
  /** "yyyy-MM-dd" or "HH:mm", or empty. */
  value: string;
  onChange(value: string): void;
}

/** A year that is being typed passes 2, 20 and 202 on its way. */
const isHalfTyped = ({ validity, type, value }: HTMLInputElement) =>
  validity.badInput || (type === "date" && value !== "" && !/^[1-9]\d{3}-/.test(value));

function dayText(value: string) {
  const day = parseDay(value);
  return (
    day && `${format(day, isThisYear(day) ? "M月d日" : "yyyy年M月d日")} 周${"日一二三四五六"[day.getDay()]}`
  );
}

/**
 * A date or a time. It reads the same in every browser: the system's field lies unseen over the text and shows only
 * to be typed into. Says nothing while it holds only half of a value.
 */
export function MomentField({ type, label, value, onChange, ...rest }: MomentFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (field.current && field.current.value !== value) field.current.value = value;
  }, [value]);
  const isDate = type === "date";
  return (
    <span
      className={classes(
        QUIET_FIELD,
        "relative flex shrink-0 items-center justify-end gap-1 px-2 tabular-nums has-disabled:bg-transparent has-disabled:text-faint",
        isDate ? "pointer-fine:focus-within:w-40" : "pointer-fine:focus-within:w-32",
      )}
    >
      <span aria-hidden className={classes("whitespace-nowrap", !value && "text-faint")}>
        {(isDate ? dayText(value) : value) || (isDate ? "选择日期" : "选择时间")}
      </span>
      <ChevronDown size={14} className="shrink-0 text-faint" />
      <input
        {...rest}
        ref={field}
        type={type}
        aria-label={label}
        defaultValue={value}
        // The first press begins at the first part of the value, not at whichever lies unseen under the pointer.
        onMouseDown={(event) => {
          if (event.currentTarget === document.activeElement) return;
          event.preventDefault();
          event.currentTarget.focus();
        }}
        onClick={({ currentTarget }) => {
          if (isDate) currentTarget.showPicker?.();
        }}
        onChange={({ target }) => {
          if (!isHalfTyped(target)) onChange(target.value);
        }}
        onBlur={({ target }) => {
          if (isHalfTyped(target)) target.value = value;
        }}
        className="-outline-offset-2 absolute inset-0 size-full rounded-md bg-hover px-2 opacity-0 outline-accent/40 enabled:cursor-pointer pointer-fine:focus:opacity-100"
      />
    </span>
  );
}
