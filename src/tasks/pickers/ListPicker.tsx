import type { TodoList, TodoListFolder } from "common/tasks";
import { FolderInput } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { classes, isComposing, Popover, SearchInput } from "@/core/ui";
import { ToolbarAction } from "../list/toolbar/ToolbarAction";

interface ListPickerProps {
  lists: TodoList[];
  folders: TodoListFolder[];
  /** The list the task is in now; it is no choice. */
  currentListId?: number | null;
  label?: string;
  onSelect(list: TodoList): void;
  /** Is an action of a management toolbar; otherwise it fills a line of a menu. */
  management?: boolean;
}

/** A button that opens a searchable choice of the lists that the user may edit. */
export function ListPicker({ label = "移动到清单…", management, ...choices }: ListPickerProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const opener = {
    ref: button,
    "aria-haspopup": "dialog" as const,
    "aria-expanded": isOpen,
    onClick: () => setOpen(!isOpen),
  };
  return (
    <>
      {management ? (
        <ToolbarAction
          {...opener}
          crowded
          icon={FolderInput}
          label={label}
          text="移动"
          active={isOpen || undefined}
        />
      ) : (
        <button
          {...opener}
          type="button"
          aria-label={label}
          title={label}
          // It takes the presses of the whole line that it stands in.
          className="min-w-0 truncate outline-none after:absolute after:inset-0"
        >
          {label}
        </button>
      )}
      {isOpen && (
        <Popover
          anchor={button}
          onClose={() => setOpen(false)}
          above={management}
          priority={120}
          label={label}
        >
          <ListChoices {...choices} onClose={() => setOpen(false)} />
        </Popover>
      )}
    </>
  );
}

type ListChoicesProps = Pick<ListPickerProps, "lists" | "folders" | "currentListId" | "onSelect"> & {
  onClose(): void;
};

function ListChoices({ lists, folders, currentListId, onSelect, onClose }: ListChoicesProps) {
  const [query, setQuery] = useState("");
  const [moved, setHighlighted] = useState(0);
  const box = useRef<HTMLDivElement>(null);
  const listId = useId();
  const folderNames = new Map(folders.map((folder) => [folder.id, folder.name]));
  const wanted = query.trim().toLowerCase();
  const choices = lists
    .filter((list) => list.access_role !== "viewer" && list.id !== currentListId)
    .map((list) => ({ list, folder: folderNames.get(list.folder_id ?? 0) }))
    .filter(({ list, folder }) =>
      `${list.name} ${folder ?? ""} ${list.owner_name ?? ""}`.toLowerCase().includes(wanted),
    );
  const highlighted = Math.max(0, Math.min(moved, choices.length - 1));

  useEffect(() => box.current?.querySelector("input")?.focus(), []);

  function choose(list: TodoList | undefined) {
    if (!list) return;
    onClose();
    onSelect(list);
  }

  function highlight(index: number) {
    const next = Math.max(0, Math.min(index, choices.length - 1));
    setHighlighted(next);
    box.current?.querySelectorAll('[role="option"]')[next]?.scrollIntoView({ block: "nearest" });
  }

  function onKeyDown(event: KeyboardEvent) {
    // Neither the menu nor the row that holds the picker may act on what is typed here.
    event.stopPropagation();
    if (isComposing(event)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step && event.key !== "Enter") return;
    event.preventDefault();
    if (step) highlight(highlighted + step);
    else choose(choices[highlighted]?.list);
  }

  return (
    <div ref={box} className="flex w-64 flex-col gap-1 p-1.5">
      <SearchInput
        label="搜索清单或文件夹"
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={choices.length > 0 ? `${listId}-${highlighted}` : undefined}
        value={query}
        onChange={setQuery}
        onKeyDown={onKeyDown}
      />
      <div id={listId} role="listbox" aria-label="清单" className="max-h-72 overflow-y-auto">
        {choices.map(({ list, folder }, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search field's keys move and choose
          // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the search field
          <div
            key={list.id}
            id={`${listId}-${index}`}
            role="option"
            aria-selected={index === highlighted}
            className={classes(
              "flex min-h-9 cursor-pointer items-center gap-2.5 rounded-md px-2 py-1 max-md:min-h-11",
              index === highlighted && "bg-accent-soft",
            )}
            onPointerMove={() => setHighlighted(index)}
            onClick={() => choose(list)}
          >
            <span className="size-2 shrink-0 rounded-full" style={{ backgroundColor: list.color }} />
            <span className="min-w-0">
              <span className="block truncate text-sm">{list.name}</span>
              {(folder || list.access_role !== "owner") && (
                <span className="block truncate text-faint text-xs">
                  {folder ?? `由 ${list.owner_name} 共享`}
                </span>
              )}
            </span>
          </div>
        ))}
      </div>
      {choices.length === 0 && (
        <p className="px-2 py-4 text-center text-muted text-sm">
          {wanted ? "没有匹配的可编辑清单" : "没有其他可编辑清单"}
        </p>
      )}
    </div>
  );
}
