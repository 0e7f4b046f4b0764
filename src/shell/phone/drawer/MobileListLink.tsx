/*
 * Renders one task list as a link with a dot in the list's colour, its name and the number of open
 * tasks. It serves both for lists inside a folder, which are indented, and for those outside.
 */
import type { TodoList } from "common/tasks";
import { Link } from "react-router";
import { rowClasses } from "./row";

interface MobileListLinkProps {
  list: TodoList;
  /** Stands inside a folder. */
  nested?: boolean;
  active?: boolean;
}

export function MobileListLink({ list, nested = false, active = false }: MobileListLinkProps) {
  // 10 tasks with 4 completed give 6. Should the completed count exceed the total, the result is
  // held at 0, which hides the number.
  const open = Math.max(0, list.total_todos - list.completed_todos);
  return (
    <Link
      to={`/todos?list=${list.id}`}
      aria-current={active ? "page" : undefined}
      className={rowClasses(nested ? "pl-8" : undefined)}
    >
      <span
        className="flex size-5 shrink-0 items-center justify-center rounded-md"
        style={{ backgroundColor: `color-mix(in srgb, ${list.color} 18%, transparent)` }}
      >
        <span className="size-2 rounded-full" style={{ backgroundColor: list.color }} />
      </span>
      <span className="min-w-0 flex-1 truncate">{list.name}</span>
      {open > 0 && <span className="text-faint text-sm tabular-nums">{open}</span>}
    </Link>
  );
}
