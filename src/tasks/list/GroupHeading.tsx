/*
 * Draws a heading whose main button folds a group, with room beside it for further buttons. It
 * holds no state: the caller passes isOpen and changes it in onToggle. After unfolding, what
 * follows the heading is handed to showUnfolded.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "@/core/ui";
import { showUnfolded } from "./showUnfolded";

interface GroupHeadingProps {
  label: string;
  /**
   * Shown after the label unless a hint takes its place. It is also spoken: label "A" with count 3
   * is read as "A，3 项".
   */
  count?: number;
  /** Stands at the end of the line. */
  hint?: string;
  isOpen: boolean;
  onToggle(): void;
  /** Further buttons at the end of the line. */
  children?: ReactNode;
}

/** The heading of a group of tasks or events, which folds it away. */
export function GroupHeading({ label, count, hint, isOpen, onToggle, children }: GroupHeadingProps) {
  return (
    <div className="group flex items-center pt-2 max-md:pt-1 md:pr-1">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-label={count === undefined ? undefined : `${label}，${count} 项`}
        className="flex h-8 min-w-0 flex-1 items-center gap-1 rounded-md pr-2 pl-1 text-left text-faint text-xs tabular-nums transition-colors hover:text-ink focus-visible:-outline-offset-2 max-md:h-11 max-md:pr-4 max-md:pl-0.5"
        onClick={({ currentTarget }) => {
          onToggle();
          // Here isOpen is still the value from before the click, so false means the group is just
          // opening. The element is passed as a lookup because the first row may not exist yet.
          // Rows must directly follow the heading's div for it to be found.
          if (!isOpen) showUnfolded(() => currentTarget.parentElement?.nextElementSibling);
        }}
      >
        <span className="grid w-8 shrink-0 place-items-center max-md:w-11">
          <ChevronRight
            size={14}
            aria-hidden="true"
            className={classes("transition-transform", isOpen && "rotate-90")}
          />
        </span>
        <span className="truncate font-semibold text-ink text-sm">{label}</span>
        <span className={hint ? "ml-1 md:ml-auto" : "ml-1"}>{hint ?? count}</span>
      </button>
      {children}
    </div>
  );
}
