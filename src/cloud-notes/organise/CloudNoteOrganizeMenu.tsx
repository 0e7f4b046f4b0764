import { Notebook } from "lucide-react";
import { LAYERS, MenuRow, Popover, Select } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { CloudNoteTagChips } from "./CloudNoteTagChips";

/** Files a note of the list without opening it. */
export function CloudNoteOrganizeMenu() {
  const { organizeCloudNote, setState } = useCloudNotesStore();
  const context = useCloudNotes((state) => (state.trashMode ? null : state.organizeContext));
  const notebooks = useCloudNotes((state) => state.notebookList);
  const tags = useCloudNotes((state) => state.tagList);
  if (!context) return null;
  const { note } = context;
  return (
    <Popover
      key={`${note.id} ${context.x} ${context.y}`}
      anchor={context}
      role="menu"
      label="整理云笔记"
      priority={LAYERS.menu.priority}
      className="flex w-72 flex-col gap-2 p-3 text-sm"
      onClose={() => setState({ organizeContext: null })}
    >
      <p className="shrink-0 truncate font-medium">{note.title || "无标题"}</p>
      <MenuRow className="flex items-center gap-2">
        <Notebook size={14} className="shrink-0 text-muted" />
        <span className="shrink-0 text-muted">笔记本</span>
        <Select
          aria-label="笔记本"
          className="min-w-0 flex-1"
          value={note.notebook}
          onChange={({ target: { value } }) =>
            organizeCloudNote(note, { notebook: value }, `已移到「${value}」`)
          }
        >
          {notebooks.map(({ id, name }) => (
            <option key={id} value={name}>
              {name}
            </option>
          ))}
        </Select>
      </MenuRow>
      <MenuRow className="flex flex-col gap-2">
        <h3 className="text-faint text-xs">标签</h3>
        <CloudNoteTagChips
          tags={note.tags}
          options={tags}
          change={(next) => organizeCloudNote(note, { tags: next }, "标签已更新")}
        />
      </MenuRow>
    </Popover>
  );
}
