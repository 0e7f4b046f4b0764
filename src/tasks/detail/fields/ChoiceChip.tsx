/*
 * Draws one option of a choice as a button around a coloured span. The button's vertical padding
 * belongs to the pressable area, while the span shows hover, press and focus by way of the
 * button's `group` class.
 */
import type { ReactNode } from "react";
import { classes } from "@/core/ui";

interface ChoiceChipProps {
  /**
   * Left undefined, `aria-pressed` is omitted and the button is not announced as a toggle.
   */
  isChosen?: boolean;
  disabled?: boolean;
  onClick(): void;
  children: ReactNode;
}

/** On a phone it can be pressed a little beyond its edges. */
export const ChoiceChip = ({ isChosen, disabled, onClick, children }: ChoiceChipProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    disabled={disabled}
    onClick={onClick}
    className="group h-10 shrink-0 whitespace-nowrap py-1 text-sm outline-none disabled:opacity-50 max-md:h-11"
  >
    <span
      className={classes(
        "flex h-full items-center justify-center rounded-lg px-3 outline-accent transition-colors group-focus-visible:outline-2",
        isChosen
          ? "bg-accent-soft font-medium text-accent"
          : "bg-hover text-muted group-enabled:group-hover:text-ink group-enabled:group-active:bg-pressed",
      )}
    >
      {children}
    </span>
  </button>
);
