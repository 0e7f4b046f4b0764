/*
 * An arrow button that opens or closes something its parent owns. It keeps no state: arrow, name
 * and `aria-expanded` change once the parent passes a new `isOpen`.
 */
import { ChevronRight } from "lucide-react";
import { classes } from "@/core/ui/classes";

interface ExpandToggleProps {
  /** Follows "展开" or "收起" in its name. */
  subject: string;
  isOpen: boolean;
  /**
   * Gets the state asked for, not the present one: true when a closed part is to open.
   */
  onToggle(isOpen: boolean): void;
}

export const ExpandToggle = ({ subject, isOpen, onToggle }: ExpandToggleProps) => (
  <button
    type="button"
    aria-label={`${isOpen ? "收起" : "展开"}${subject}`}
    aria-expanded={isOpen}
    onClick={() => onToggle(!isOpen)}
    className="-outline-offset-2 relative -mr-2 flex w-6 shrink-0 items-center justify-center self-stretch rounded-md text-faint hover:text-ink max-md:w-11"
  >
    <ChevronRight size={14} className={classes("transition-transform", isOpen && "rotate-90")} />
  </button>
);
