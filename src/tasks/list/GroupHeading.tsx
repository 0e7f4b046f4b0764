import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

interface GroupHeadingProps {
  label: string;
  count: number;
  isOpen: boolean;
  onToggle(): void;
  /** Further buttons at the end of the line. */
  children?: ReactNode;
}

/** The heading of a group of tasks, which folds it away. */
export function GroupHeading({ label, count, isOpen, onToggle, children }: GroupHeadingProps) {
  return (
    <div className="group flex items-center border-line border-b pr-3 not-first:mt-3">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-label={`${label}，${count} 项`}
        className="flex h-9 min-w-0 flex-1 items-center gap-1 pl-1.5 text-left text-muted text-sm hover:text-ink focus-visible:-outline-offset-2 max-md:h-11 max-md:pl-0.5"
        onClick={onToggle}
      >
        <span className="grid w-8 shrink-0 place-items-center max-md:w-11">
          <ChevronRight
            size={14}
            aria-hidden="true"
            className={isOpen ? "rotate-90 transition-transform" : "transition-transform"}
          />
        </span>
        <span className="truncate font-medium">{label}</span>
        <span className="ml-1 text-faint text-xs tabular-nums">{count}</span>
      </button>
      {children}
    </div>
  );
}
