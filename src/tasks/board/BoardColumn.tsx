import { useState } from "react";
import { useSectionDropTarget } from "../drag/useDropTarget";
import { MoreRows } from "../list/MoreRows";
import { SectionActions } from "../list/SectionActions";
import { TODO_PAGE_SIZE } from "../rules/options";
import { BoardCard } from "./BoardCard";
import type { BoardColumn as Column } from "./board-columns";

/** A section with its cards. Cards dropped anywhere on it belong to it. */
export function BoardColumn({ sectionId, label, todoIds }: Column) {
  const [limit, setLimit] = useState(TODO_PAGE_SIZE);
  return (
    <section
      aria-label={label}
      className="flex h-full w-64 shrink-0 snap-start flex-col rounded-lg bg-panel max-md:w-[82vw]"
      {...useSectionDropTarget(sectionId)}
    >
      <header className="group flex h-10 shrink-0 items-center gap-2 pr-1.5 pl-3 max-md:h-12">
        <h2 className="truncate font-medium text-sm">{label}</h2>
        <span className="flex-1 text-faint text-xs tabular-nums">{todoIds.length}</span>
        {sectionId && <SectionActions sectionId={sectionId} isColumn />}
      </header>
      <div data-task-scroller className="flex min-h-0 flex-1 flex-col gap-1.5 overflow-y-auto px-1.5 pb-1.5">
        {todoIds.slice(0, limit).map((id) => (
          <BoardCard key={id} todoId={id} />
        ))}
        {todoIds.length === 0 && (
          <p className="rounded-md border border-line-strong border-dashed py-6 text-center text-faint text-sm">
            拖动任务到这里
          </p>
        )}
        {limit < todoIds.length && (
          <MoreRows
            label="继续加载"
            shown={limit}
            total={todoIds.length}
            onMore={() => setLimit(limit + TODO_PAGE_SIZE)}
          />
        )}
      </div>
    </section>
  );
}
