import type { ReactNode } from "react";
import { Cover } from "../pieces";

export const BOOK_ROW_HEIGHT = 64;

interface BookRowProps {
  title: string;
  cover: string;
  /** On the tile of a book without a cover. */
  coverText?: string;
  /** The empty ones are left out. */
  facts: (string | false)[];
  end?: ReactNode;
  disabled?: boolean;
  onClick(): void;
}

/** A book to choose from a list. */
export const BookRow = ({ title, cover, coverText = "", facts, end, disabled, onClick }: BookRowProps) => (
  <li style={{ height: BOOK_ROW_HEIGHT }}>
    <button
      type="button"
      disabled={disabled}
      onClick={onClick}
      className="-outline-offset-2 flex size-full items-center gap-3 rounded-md px-2 text-left transition-colors hover:bg-hover active:bg-pressed disabled:bg-transparent disabled:opacity-50"
    >
      <span className="flex">
        <Cover title={title} address={cover} text={coverText} size="sm" />
      </span>
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="truncate">{title}</span>
        <span className="truncate text-faint text-xs">{facts.filter(Boolean).join(" · ")}</span>
      </span>
      {end}
    </button>
  </li>
);
