/*
 * Shows a folder as a row that unfolds to the links of its lists, with their number at the right.
 * The caller has already picked the lists that belong to the folder.
 */
import type { TodoList, TodoListFolder } from "common/tasks";
import { ChevronRight, Folder } from "lucide-react";
import { useState } from "react";
import { classes } from "@/core/ui";
import { MobileListLink } from "./MobileListLink";
import { rowClasses } from "./row";

interface FolderRowProps {
  folder: TodoListFolder;
  lists: TodoList[];
  /**
   * Compared with each `list.id`; the drawer passes 0 when the address names no list.
   */
  activeListId: number;
}

export function FolderRow({ folder, lists, activeListId }: FolderRowProps) {
  // Starts folded, even if the active list is inside, and is forgotten when the row unmounts.
  const [open, setOpen] = useState(false);
  // The region is hidden rather than removed while folded, so `aria-controls` keeps pointing at an
  // existing element.
  const regionId = `mobile-folder-${folder.id}`;
  return (
    <>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={regionId}
        onClick={() => setOpen(!open)}
        className={rowClasses()}
      >
        <ChevronRight
          size={16}
          className={classes("-mr-1 shrink-0 text-faint transition-transform", open && "rotate-90")}
        />
        <Folder size={18} className="shrink-0 text-muted" />
        <span className="min-w-0 flex-1 truncate">{folder.name}</span>
        <span className="text-faint text-sm tabular-nums">{lists.length}</span>
      </button>
      <div id={regionId} hidden={!open}>
        {lists.map((list) => (
          <MobileListLink key={list.id} list={list} nested active={list.id === activeListId} />
        ))}
      </div>
    </>
  );
}
