/*
 * Shows the tags as a foldable tree, with a form for a new one below. Tags and folded paths come
 * from the store and are turned into rows by visibleTags. Absent tags and an empty array are kept
 * apart: the first offers to load again once lists are there, the second says there are none,
 * unless the form is open.
 */
import { DEFAULT_TAG_COLOR } from "common/task-codes";
import { Plus } from "lucide-react";
import { useMemo, useState } from "react";
import { IconButton } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { NewItemForm } from "./NewItemForm";
import { LoadAgain, NothingYet, SidebarHeading } from "./SidebarHeading";
import { TagRow } from "./TagRow";
import { visibleTags } from "./visible-tags";

export function TagSection() {
  const store = useTasksStore();
  const tags = useTasks((state) => state.todoTags);
  const folded = useTasks((state) => state.collapsedTags);
  const form = useTasks((state) => state.tagForm);
  // Also while they are being asked for again, so that the section does not jump.
  const isMissing = useTasks((state) => !state.todoTags && state.lists.length > 0);
  // Absent tags count as an empty array here, so there are simply no rows. Recomputed only when
  // the tags or the folded set are replaced.
  const rows = useMemo(() => visibleTags(tags ?? [], folded), [tags, folded]);
  // A folded tag still reports its children, so folding the whole tree does not take away the room
  // for the arrows.
  const isTree = rows.some(({ hasChildren }) => hasChildren);
  return (
    <section aria-label="标签">
      <SidebarHeading title="标签">
        <IconButton size="sm" label="新建标签" onClick={() => store.openTagForm(null)}>
          <Plus size={14} />
        </IconButton>
      </SidebarHeading>
      {rows.map((row) => (
        <TagRow key={row.tag.name} {...row} isTree={isTree} />
      ))}
      {tags?.length === 0 && !form && <NothingYet>暂无标签</NothingYet>}
      {isMissing && <LoadAgain onClick={store.refreshTodoData}>标签加载失败，请重试</LoadAgain>}
      {form && <NewTagForm key={form.parent} parent={form.parent} />}
    </section>
  );
}

/**
 * Keyed by the parent where it is used, so opening it for another parent starts a new form with
 * the default colour. The parent itself just chooses the texts here; createTag is given the name
 * and the colour.
 */
function NewTagForm({ parent }: { parent: string | null }) {
  const store = useTasksStore();
  const [color, setColor] = useState(DEFAULT_TAG_COLOR);
  return (
    <NewItemForm
      kind="tag"
      label={parent ? "子标签名称" : "标签名称，可用 / 创建层级"}
      hint={parent ? `父标签：${parent}` : undefined}
      onCreate={(name) => store.createTag({ name, color })}
      onCancel={() => store.setState({ tagForm: null })}
    >
      <label className="flex items-center justify-between text-muted text-sm">
        颜色
        <input
          type="color"
          value={color}
          onChange={(event) => setColor(event.target.value)}
          className="h-6 w-10 cursor-pointer rounded-sm"
        />
      </label>
    </NewItemForm>
  );
}
