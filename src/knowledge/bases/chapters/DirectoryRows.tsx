/*
 * Draws the chapters of a base as one sortable list and, inside each chapter, a second sortable
 * list of its directories. The component calls itself with the chapter's path as the parent, and a
 * non-empty parent ends the recursion, so there are two levels at most. Each row registers its id,
 * path and parent with dnd-kit, and the drag rules compare those parents to keep a row among its
 * siblings. The surrounding tree has to supply the drag context and handle the drop.
 */
import { SortableContext, useSortable, verticalListSortingStrategy } from "@dnd-kit/sortable";
import { childrenOf, type KnowledgeDirectory, parentOf } from "common/knowledge-bases";
import { GripVertical } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "@/core/ui";
import { chapterNumber } from "../rules/catalogue";
import { directoryOf } from "../rules/folders";
import { useBases, useIsBusy } from "../state/context";

/** The chapters, each with its directories, or the directories of one. */
export function DirectoryRows({
  directories,
  parent,
}: {
  directories: KnowledgeDirectory[];
  parent: string;
}) {
  const chapterStart = useBases((state) => state.detail?.chapter_start ?? 1);
  // The same array feeds the sortable context and the list below, because dnd-kit needs its items
  // in the order in which they are drawn.
  const rows = childrenOf(directories, parent);
  return (
    <SortableContext items={rows} strategy={verticalListSortingStrategy}>
      <ul className={parent ? "pl-6" : "flex flex-col gap-2"}>
        {rows.map((row, position) => (
          <Row key={row.id} row={row} mark={parent ? "目录" : chapterNumber(position, chapterStart)}>
            {!parent && <DirectoryRows directories={directories} parent={row.path} />}
          </Row>
        ))}
      </ul>
    </SortableContext>
  );
}

function Row({
  row: { id, path },
  mark,
  children,
}: {
  row: KnowledgeDirectory;
  mark: string;
  children: ReactNode;
}) {
  // An empty parent marks a chapter. The border, the label of the grip and the colours all follow
  // from it.
  const parent = parentOf(path);
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } =
    useSortable({
      id,
      data: { parent, path },
      disabled: useIsBusy(),
    });
  // The whole item is measured and moved, but only the grip carries the listeners, so a press
  // elsewhere on the row starts no drag. Only the vertical part of the transform is used, so a row
  // neither slides sideways nor gets stretched to a neighbour's height.
  return (
    <li
      ref={setNodeRef}
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
      className={classes(
        "rounded-lg bg-raised",
        !parent && "border border-line p-1",
        isDragging && "relative z-10 shadow-floating",
      )}
    >
      <div className="flex items-center gap-2 pr-2">
        <button
          ref={setActivatorNodeRef}
          type="button"
          {...attributes}
          {...listeners}
          aria-roledescription="可排序"
          aria-label={`拖动${parent ? "目录" : "章节"}“${path}”排序`}
          className="flex size-8 shrink-0 cursor-grab touch-manipulation select-none items-center justify-center rounded-md text-faint hover:bg-hover hover:text-ink aria-disabled:cursor-not-allowed aria-disabled:opacity-50 aria-pressed:cursor-grabbing max-md:size-11"
        >
          <GripVertical size={16} />
        </button>
        <span className={classes("shrink-0 text-sm", parent ? "text-faint" : "text-accent")}>{mark}</span>
        <span className={classes("truncate", !parent && "font-medium")}>{directoryOf(path) ?? path}</span>
      </div>
      {children}
    </li>
  );
}
