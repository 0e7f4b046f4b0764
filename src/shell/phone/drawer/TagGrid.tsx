/*
 * Lays out the tags in two columns of links that filter the tasks page by tag.
 */
import type { TodoTag } from "common/tasks";
import { Tag } from "lucide-react";
import { Link } from "react-router";
import { rowClasses } from "./row";

/**
 * `activeTag` is compared with `tag.name`, not with the display name on screen; null marks none.
 * Names are encoded for the address, so "a&b" becomes `a%26b` and stays one parameter.
 */
export function TagGrid({ tags, activeTag }: { tags: TodoTag[]; activeTag: string | null }) {
  return (
    <div className="grid grid-cols-2 gap-x-1">
      {tags.map((tag) => (
        <Link
          key={tag.name}
          to={`/todos?tag=${encodeURIComponent(tag.name)}`}
          aria-current={tag.name === activeTag ? "page" : undefined}
          className={rowClasses()}
        >
          <Tag size={14} className="shrink-0" style={{ color: tag.color }} />
          <span className="-ml-1 min-w-0 flex-1 truncate text-base">{tag.display_name || tag.name}</span>
          {tag.count > 0 && <span className="text-faint text-xs tabular-nums">{tag.count}</span>}
        </Link>
      ))}
    </div>
  );
}
