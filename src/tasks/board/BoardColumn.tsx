import { Paged } from "@/core/ui";
import { useSectionDropTarget } from "../drag/useDropTarget";
import { HeldScroll } from "../list/HeldScroll";
import { SectionActions } from "../list/SectionActions";
import { useTasks } from "../state/TasksProvider";
import { BoardCard } from "./BoardCard";
import type { BoardColumn as Column } from "./board-columns";

/** A section with its cards. Cards dropped anywhere on it belong to it. */
export function BoardColumn({ sectionId, label, todoIds }: Column) {
  const listId = useTasks((state) => state.selectedListId);
  return (
    <section
      aria-label={label}
      // As wide as the window allows, not the board: so nothing moves when a task opens beside it.
      className="flex h-full w-[clamp(12.75rem,17.5vw,18rem)] shrink-0 snap-start flex-col rounded-lg bg-panel max-md:w-[78vw]"
      {...useSectionDropTarget(sectionId)}
    >
      <header className="group flex h-10 shrink-0 items-center gap-2 pr-1.5 pl-3 max-md:h-12">
        <h2 className="truncate font-semibold text-sm">{label}</h2>
        <span className="flex-1 text-faint text-xs tabular-nums">{todoIds.length}</span>
        {sectionId && <SectionActions sectionId={sectionId} isColumn />}
      </header>
      <div data-scroller className="flex min-h-0 flex-1 flex-col gap-1.5 overflow-y-auto px-1.5 pb-1.5">
        <Paged items={todoIds}>{(shown) => shown.map((id) => <BoardCard key={id} todoId={id} />)}</Paged>
        <HeldScroll key={listId} />
        {todoIds.length === 0 && (
          <p className="rounded-md border border-line-strong border-dashed py-6 text-center text-faint text-sm">
            拖动任务到这里
          </p>
        )}
      </div>
    </section>
  );
}
