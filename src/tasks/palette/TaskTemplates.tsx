/*
 * Saves what quick add holds as named templates, and lets the user search, apply, reorder and
 * delete them. They are one JSON text in the preferences: save, delete and reorder each pass an
 * edit to change, which reloads the text, edits the parsed array and writes the whole back.
 * Applying a template changes only the store's quick add state and opens quick add. TemplateChip
 * keeps just its dragged look and reports the rest through callbacks.
 */
import { GripVertical, X } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { usePreferences } from "@/core/preferences";
import { useFormGuard } from "@/core/saving";
import { Button, isComposing, SearchInput, TextInput, useToast } from "@/core/ui";
import { carry } from "../drag/carrying";
import { useDropTarget } from "../drag/useDropTarget";
import { withReadyMade } from "../quick-add/typed-lines";
import { moveBeside } from "../state/sidebar-order";
import { useTasksStore } from "../state/TasksProvider";
import { useNewName } from "../state/useNewName";
import { quickAddOf, readTaskTemplates, type TodoTaskTemplate, templateOf } from "./templates";

const KEY = "todoTaskTemplates";

/** Keeps what quick add holds under a name, and fills it again. */
export function TaskTemplates() {
  const store = useTasksStore();
  const toast = useToast();
  const { loadedFromServer, getPref, setPref, reload } = usePreferences();
  // A function and not a value, so that change can read the preference again after its reload.
  const stored = () => readTaskTemplates(getPref(KEY, "[]"));
  const templates = stored();
  const [query, setQuery] = useState("");
  const [name, setName] = useNewName("template");
  useFormGuard(name.trim() !== "", `模板「${name}」尚未保存，确定放弃吗？`);

  /** They are stored as one text, so a change of an old copy would take back what another device has saved since. */
  async function change(edit: (templates: TodoTaskTemplate[]) => TodoTaskTemplate[]) {
    // Has to be finished before stored() is called. An edit must work on the array that it is
    // given, not on the templates of the render, which may be older.
    await reload();
    setPref(KEY, JSON.stringify(edit(stored())));
  }

  function save() {
    // Read at the moment of saving, so this component need not draw again for each letter typed
    // into quick add.
    const state = store.getState();
    const title = state.quickAddText.trim();
    // Only the title is required; an empty name falls back to it below.
    if (!title) return toast.error("请先填写模板名称和任务标题");
    // Before the first load getPref may give just the default "[]", and writing that with one
    // template added would replace those already stored.
    if (!loadedFromServer) return toast.error("已有的模板还未加载，请稍后再试");
    // Made before change is called, because change waits for a reload and quick add may hold
    // something else by then.
    const template = templateOf(state, name.trim() || title);
    change((others) => [...others, template]);
    setName("");
    toast.success("任务模板已保存并同步");
  }

  /** Enter in these fields is not for the form that they stand in. */
  function onEnter(event: KeyboardEvent, act?: () => void) {
    if (event.key !== "Enter") return;
    // Also done while an input method is composing: that Enter confirms the typed characters and
    // must neither submit the form nor save.
    event.preventDefault();
    if (!isComposing(event)) act?.();
  }

  const reorder = (draggedId: string, targetId: string) =>
    change((all) => {
      // Both are looked up in the reloaded array. If another device has deleted one, or a chip is
      // dropped on itself, the array comes back unchanged. With A, B, C, dropping C on A asks for
      // C, A, B.
      const [dragged, target] = [draggedId, targetId].map((wanted) => all.find(({ id }) => id === wanted));
      return dragged && target && dragged !== target ? moveBeside(all, dragged, target, "before") : all;
    });

  const wanted = query.trim().toLowerCase();
  // Name and title are searched as one text; a blank query matches every template.
  const shown = templates.filter((each) => `${each.name} ${each.title}`.toLowerCase().includes(wanted));
  return (
    <div className="flex flex-col gap-2 border-line border-t pt-2.5">
      <div className="flex flex-wrap gap-2">
        <SearchInput
          label="搜索模板"
          className="flex-1 basis-36"
          value={query}
          onChange={setQuery}
          onKeyDown={onEnter}
        />
        <TextInput
          aria-label="模板名称"
          placeholder="模板名称"
          className="flex-1 basis-28"
          value={name}
          onChange={({ target }) => setName(target.value)}
          onKeyDown={(event) => onEnter(event, save)}
        />
        <Button onClick={save}>存为模板</Button>
      </div>
      {shown.length > 0 && (
        <ul aria-label="任务模板" className="flex max-h-24 flex-wrap gap-1.5 overflow-y-auto">
          {shown.map((template) => (
            <TemplateChip
              key={template.id}
              template={template}
              onApply={() => {
                // Taken from all templates, not only from those that match the search.
                const titles = templates.map(({ title }) => title);
                // The text is set after the spread, so it wins over one that quickAddOf may bring,
                // and what the user has already typed is passed on to withReadyMade.
                store.setState(({ quickAddText: typed }) => ({
                  ...quickAddOf(template),
                  quickAddText: withReadyMade(typed, template.title, titles),
                }));
                store.openQuickAdd();
              }}
              onDelete={() => change((all) => all.filter(({ id }) => id !== template.id))}
              onDrop={(draggedId) => reorder(draggedId, template.id)}
            />
          ))}
        </ul>
      )}
    </div>
  );
}

interface TemplateChipProps {
  template: TodoTaskTemplate;
  onApply(): void;
  onDelete(): void;
  /**
   * Gets the id of the chip that was dropped here, which is to stand before this one.
   */
  onDrop(draggedId: string): void;
}

function TemplateChip({ template: { id, name, title }, onApply, onDelete, onDrop }: TemplateChipProps) {
  // Turned into undefined when false, because React would write data-dragged="false" and the style
  // asks only whether the attribute is there.
  const [isDragged, setDragged] = useState(false);
  const drop = useDropTarget(`template:${id}`, [
    { type: "template", place: "before", self: id, drop: onDrop },
  ]);
  return (
    <li
      {...drop}
      draggable
      title="拖动模板排序"
      className="group/chip flex h-7 max-w-56 items-center rounded-md bg-hover text-muted text-sm data-dragged:opacity-40"
      data-dragged={isDragged || undefined}
      onDragStart={(event) => {
        // Carries the id under the type that the drop target above accepts; on a drop it arrives
        // at reorder as draggedId.
        carry(event, { template: id });
        setDragged(true);
      }}
      onDragEnd={() => setDragged(false)}
    >
      <GripVertical size={12} aria-hidden="true" className="ml-0.5 shrink-0 cursor-grab text-faint" />
      <button
        type="button"
        title={title}
        className="h-full min-w-0 truncate px-1 hover:text-ink"
        onClick={onApply}
      >
        {name}
      </button>
      <button
        type="button"
        title="删除模板"
        aria-label={`删除模板 ${name}`}
        className="grid size-6 shrink-0 place-items-center rounded-sm opacity-0 hover:bg-pressed hover:text-ink focus-visible:opacity-100 group-hover/chip:opacity-100"
        onClick={onDelete}
      >
        <X size={12} />
      </button>
    </li>
  );
}
