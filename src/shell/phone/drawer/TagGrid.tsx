import type { TodoTag } from "common/tasks";
import { Tag } from "lucide-react";
import { Link } from "react-router";
import { rowClasses } from "./row";

export function TagGrid({ tags, activeTag }: { tags: TodoTag[]; activeTag: string | null }) {
  return (
    <div className="grid grid-cols-2 gap-x-1">
      {tags.map((tag) => (
        <Link
          key={tag.name}
          to={`/todos?tag=${encodeURIComponent(tag.name)}`}
          aria-current={tag.name === activeTag ? "page" : undefined}
          className={rowClasses("gap-2 text-base")}
        >
          <Tag size={14} className="shrink-0" style={{ color: tag.color }} />
          <span className="min-w-0 flex-1 truncate">{tag.display_name || tag.name}</span>
          {tag.count > 0 && <span className="text-faint text-xs tabular-nums">{tag.count}</span>}
        </Link>
      ))}
    </div>
  );
}
