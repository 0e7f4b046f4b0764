/*
 * Draws one tag of the tree: its indent, an arrow or the room for one, and a SidebarRow with
 * rename, add-child and delete buttons. Selection and folding go by the tag's full path, renaming
 * by its id. The pencil puts the tag into tagRename in the store, which swaps the name for a field
 * until that state is cleared. Tasks can be dropped on the row.
 */
import { ChevronRight, Pencil, Plus, Tag, Trash2 } from "lucide-react";
import { memo } from "react";
import { classes } from "@/core/ui";
import { useTaskDropTarget } from "../drag/useDropTarget";
import { tagLeafName } from "../rules/tags";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { RowAction } from "./RowAction";
import { SidebarRow } from "./SidebarRow";
import type { TagInTree } from "./visible-tags";

/**
 * Depth 1 is indented by 4 + 12 × 1 = 16 pixels, depth 5 by 64, and deeper tags stay at 64 so that
 * their names keep some width. Depth 0 has no indent.
 */
const DEEPEST_INDENT = 5;

interface TagRowProps extends TagInTree {
  /** Some tag can be folded; the others leave room for its arrow. */
  isTree: boolean;
}

/**
 * The props are compared one by one, so a row is skipped when its tag object and plain values are
 * the same, even though visibleTags builds new row objects on each run. Passing the row as a
 * single prop would defeat this.
 */
export const TagRow = memo(function TagRow({ tag, label, depth, hasChildren, isTree }: TagRowProps) {
  const { id, name, color, count } = tag;
  const store = useTasksStore();
  const isCurrent = useTasks((state) => state.selectedTag === name);
  const renaming = useTasks((state) => (state.tagRename?.id === id ? state.tagRename : null));
  // Renaming starts from the last part of the path, which can differ from the label: "健康/运动"
  // without a parent tag is shown whole, but its field starts with "运动". A non-empty display_name
  // takes precedence.
  const leaf = tag.display_name || tagLeafName(name);

  return (
    <div
      className="flex items-center"
      style={{ paddingLeft: depth > 0 ? 4 + 12 * Math.min(depth, DEEPEST_INDENT) : 0 }}
    >
      {hasChildren ? <FoldButton name={name} /> : isTree && <span className="w-4 shrink-0" />}
      <SidebarRow
        icon={<Tag size={14} className="mx-px shrink-0" style={{ color }} />}
        label={label}
        title={name}
        count={count}
        isCurrent={isCurrent}
        color={color}
        className="min-w-0 flex-1"
        onClick={() => store.selectTag(name)}
        renaming={
          renaming && {
            label: `重命名标签 ${name}`,
            name: leaf,
            value: renaming.value,
            onRename: (value) => store.renameTagPath(tag, value),
            onCancel: () => store.setState({ tagRename: null }),
          }
        }
        actions={
          <>
            <RowAction
              icon={Pencil}
              label="重命名标签及其子标签路径"
              onClick={() => store.setState({ tagRename: { id, name, value: leaf } })}
            />
            <RowAction
              icon={Plus}
              label={`在「${name}」下新建子标签`}
              onClick={() => store.openTagForm(name)}
            />
            <RowAction
              icon={Trash2}
              label={hasChildren ? "删除标签、全部子标签并从任务移除" : "删除标签并从任务移除"}
              onClick={() => store.deleteTag(tag)}
            />
          </>
        }
        {...useTaskDropTarget(`tag:${name}`, (todoId) => store.dropTodosOnTag(todoId, tag))}
      />
    </div>
  );
});

function FoldButton({ name }: { name: string }) {
  const store = useTasksStore();
  // The same set is given to visibleTags by TagSection, so toggling a name here also removes or
  // restores the rows below it.
  const isFolded = useTasks((state) => state.collapsedTags.has(name));
  return (
    <button
      type="button"
      title={isFolded ? "展开子标签" : "折叠子标签"}
      aria-label={`${isFolded ? "展开" : "折叠"}「${name}」的子标签`}
      aria-expanded={!isFolded}
      onClick={() => store.toggleTag(name)}
      className="flex h-8 w-4 shrink-0 items-center justify-center rounded-sm text-faint hover:text-ink"
    >
      <ChevronRight size={12} className={classes("transition-transform", !isFolded && "rotate-90")} />
    </button>
  );
}
