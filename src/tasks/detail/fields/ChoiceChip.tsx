import type { ReactNode } from "react";
import { classes } from "@/core/ui";

interface ChoiceChipProps {
  isChosen?: boolean;
  disabled?: boolean;
  onClick(): void;
  children: ReactNode;
}

export const ChoiceChip = ({ isChosen, disabled, onClick, children }: ChoiceChipProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    disabled={disabled}
    onClick={onClick}
    className={classes(
      "h-8 shrink-0 rounded-full px-3 text-sm transition-colors disabled:opacity-50 max-md:h-11 max-md:px-4",
      isChosen ? "bg-accent-soft font-medium text-accent" : "bg-hover text-muted hover:text-ink",
    )}
  >
    {children}
  </button>
);
