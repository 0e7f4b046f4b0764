/*
 * Draws a tag as a row with its count and, through recursion, the rows below it. Folding, the
 * current filter, the open menu and the tag being dragged are all kept in the store, so separate
 * rows can react to one another. A drag sets draggedTag, rows that may receive it mark themselves,
 * and a drop asks the store for the new order.
 */
import { isInTag, parentTagPath } from "common/tag-paths";
import { ChevronRight } from "lucide-react";
import { type DragEvent, type MouseEvent, memo } from "react";
import { classes } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import type { TagTreeNode } from "./tag-tree";

interface TagRowProps {
  node: TagTreeNode;
  /**
   * 0 for a row at the top, which shows its full name; deeper rows show only the last part, so
   * "work/plan" reads "#plan".
   */
  depth: number;
}

/**
 * Each level adds 12px up to this one: depth 3 is indented by 36px, depth 5 and depth 8 both by
 * 60px.
 */
const DEEPEST_INDENT = 5;

/** A tag and, while it is unfolded, those below it. */
export const TagRow = memo(function TagRow({ node, depth }: TagRowProps) {
  const { tag, children } = node;
  const { name, count } = tag;
  const store = useNotesStore();
  const isCurrent = useNotes(({ view, tagFilter }) => view === "notes" && isInTag(tagFilter, name));
  // The set holds the folded names, so a tag that is not in it starts unfolded.
  const isFolded = useNotes((state) => state.collapsedTags.has(name));
  // Only tags with the same parent can be reordered: "work/a" may land on "work/b" but not on
  // "home". With nothing dragged this is false, so drags from elsewhere are not accepted.
  const takesDrop = useNotes(
    ({ draggedTag }) =>
      draggedTag !== null && draggedTag !== name && parentTagPath(draggedTag) === parentTagPath(name),
  );

  function openMenu(event: MouseEvent) {
    // Keeps the browser's own context menu from opening over this one.
    event.preventDefault();
    store.setState({ tagMenu: { x: event.clientX, y: event.clientY, name } });
  }

  function drop(event: DragEvent) {
    event.preventDefault();
    // Read from the store at the moment of the drop, and before it is cleared below. The browser
    // fires a drop only where dragover was prevented, which is where takesDrop held.
    const { draggedTag } = store.getState();
    if (draggedTag) store.reorderTag(draggedTag, name);
    store.setState({ draggedTag: null });
  }

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside has the keys */}
      <div
        draggable
        onDragStart={(event) => {
          event.dataTransfer.effectAllowed = "move";
          // Gives other drop targets a text to take. The rows go by the store instead, as browsers
          // do not reveal this data during dragover.
          event.dataTransfer.setData("text/plain", `#${name}`);
          // Cleared by the drop and again at the end of the drag, so an abandoned drag leaves no
          // row marked.
          store.setState({ draggedTag: name });
        }}
        onDragEnd={() => store.setState({ draggedTag: null })}
        onDragOver={(event) => takesDrop && event.preventDefault()}
        onDrop={drop}
        onContextMenu={openMenu}
        style={{ paddingLeft: 12 * Math.min(depth, DEEPEST_INDENT) }}
        className={classes(
          "group/tag flex h-7 items-center rounded-md text-sm transition-colors",
          isCurrent ? "bg-accent-soft text-accent" : "text-ink hover:bg-hover",
          takesDrop && "outline-1 outline-accent/50 -outline-offset-1",
        )}
      >
        {children.length > 0 ? (
          <button
            type="button"
            aria-label={`${isFolded ? "展开" : "收起"} ${name} 标签组`}
            aria-expanded={!isFolded}
            onClick={() => store.toggleTagGroup(name)}
            className="flex h-7 w-5 shrink-0 items-center justify-center rounded-sm text-faint hover:text-ink"
          >
            <ChevronRight size={12} className={classes("transition-transform", !isFolded && "rotate-90")} />
          </button>
        ) : (
          <span className="w-5 shrink-0" />
        )}
        <button
          type="button"
          title={name}
          aria-current={isCurrent || undefined}
          onClick={() => store.selectTagFilter(name)}
          className="-outline-offset-2 flex h-full min-w-0 flex-1 items-center rounded-md pr-2 text-left"
        >
          <span className="min-w-0 flex-1 truncate">#{depth === 0 ? name : name.split("/").at(-1)}</span>
          <span className="shrink-0 text-faint text-xs tabular-nums">{count}</span>
        </button>
      </div>
      {!isFolded && children.map((child) => <TagRow key={child.tag.name} node={child} depth={depth + 1} />)}
    </>
  );
});
