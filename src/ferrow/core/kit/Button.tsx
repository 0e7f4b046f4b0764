/*
 * Draws a button whose variant and size go out as data attributes beside a single class, so the
 * styles can select on them.
 */
import { Slot } from "radix-ui";
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";

export interface ButtonProps extends ComponentProps<"button"> {
  variant?: "default" | "destructive" | "outline" | "secondary" | "ghost" | "link" | "main" | "dropdownItem";
  size?: "default" | "sm" | "xs" | "lg" | "icon" | "dropdownItem";
  /** Gives its look to its one child, such as a link. */
  asChild?: boolean;
  isLoading?: boolean;
  loadingText?: string;
}

export function Button(props: ButtonProps) {
  const { variant = "default", size = "default", asChild, isLoading, loadingText, children, ...rest } = props;
  // Spread after `rest` in both branches, so it must take in `rest.className` itself or the
  // caller's class would be lost.
  const look = {
    "data-variant": variant,
    "data-size": size,
    className: classes("mail-button", rest.className),
  };
  // The slot merges these properties into one child, which leaves no place for a spinner;
  // `isLoading` and `loadingText` have no effect here.
  if (asChild)
    return (
      <Slot.Root {...rest} {...look}>
        {children}
      </Slot.Root>
    );
  // `type` comes before the spread so that a form can pass "submit". `disabled` comes after it, so
  // a loading button can't be pressed even with `disabled={false}`.
  return (
    <button type="button" {...rest} {...look} disabled={rest.disabled || isLoading} aria-busy={isLoading}>
      {isLoading && (
        <span aria-hidden className="animate-spin">
          ↻
        </span>
      )}
      {(isLoading && loadingText) || children}
    </button>
  );
}

/** A quiet square of 32 px for toolbars. `label` is its name and its tooltip. */
export const IconButton = ({ label, ...rest }: ButtonProps & { label: string }) => (
  <Button variant="ghost" size="xs" aria-label={label} title={label} data-square {...rest} />
);
