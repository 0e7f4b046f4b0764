/*
 * Gives the native form elements their classes, and builds the checkbox and the switch from one
 * factory.
 */
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import { styled } from "./styled";

export const Input = styled("input", "kit-field mail-field");
export const Textarea = styled("textarea", "kit-field mail-text-area");
export const Select = styled("select", "kit-field kit-select mail-field");
export const Label = styled("label", "mail-label");

interface ToggleProps extends Omit<ComponentProps<"input">, "type" | "onChange"> {
  onCheckedChange?(checked: boolean): void;
}

/**
 * Both are native checkboxes, so they work in forms and with the keyboard; the role only changes
 * how assistive technology announces them. The handler receives the new state rather than the
 * event.
 */
const toggle =
  (look: string, role?: "switch") =>
  ({ onCheckedChange, className, ...rest }: ToggleProps) => (
    <input
      type="checkbox"
      role={role}
      {...rest}
      onChange={({ target }) => onCheckedChange?.(target.checked)}
      className={classes("mail-toggle", look, className)}
    />
  );

export const Checkbox = toggle("kit-checkbox");
export const Switch = toggle("kit-switch", "switch");
