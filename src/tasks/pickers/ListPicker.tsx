import type { TodoList, TodoListFolder } from "common/tasks";
import { FolderInput } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { LAYERS, ListBox, ListOption, Popover, SearchInput, useListBox } from "@/core/ui";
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
          priority={LAYERS.picker.priority}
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
  const box = useRef<HTMLDivElement>(null);
  const folderNames = new Map(folders.map((folder) => [folder.id, folder.name]));
  const wanted = query.trim().toLowerCase();
  const choices = lists
    .filter((list) => list.access_role !== "viewer" && list.id !== currentListId)
    .map((list) => ({ list, folder: folderNames.get(list.folder_id ?? 0) }))
    .filter(({ list, folder }) =>
      `${list.name} ${folder ?? ""} ${list.owner_name ?? ""}`.toLowerCase().includes(wanted),
    );
  const listBox = useListBox({
    count: choices.length,
    query,
    stopsAtEnds: true,
    onChoose: (index) => choose(choices[index]?.list),
  });

  useEffect(() => box.current?.querySelector("input")?.focus(), []);

  function choose(list: TodoList | undefined) {
    if (!list) return;
    onClose();
    onSelect(list);
  }

  function onKeyDown(event: KeyboardEvent) {
    // Neither the menu nor the row that holds the picker may act on what is typed here.
    event.stopPropagation();
    listBox.field.onKeyDown(event);
  }

  return (
    <div ref={box} className="flex w-64 flex-col gap-1 p-1.5">
      <SearchInput
        label="搜索清单或文件夹"
        {...listBox.field}
        value={query}
        onChange={setQuery}
        onKeyDown={onKeyDown}
      />
      <ListBox list={listBox} label="清单" className="max-h-72 overflow-y-auto">
        {choices.map(({ list, folder }, index) => (
          <ListOption key={list.id} index={index} className="gap-2.5 py-1 md:min-h-9">
            <span className="size-2 shrink-0 rounded-full" style={{ backgroundColor: list.color }} />
            <span className="min-w-0">
              <span className="block truncate text-sm">{list.name}</span>
              {(folder || list.access_role !== "owner") && (
                <span className="block truncate text-faint text-xs">
                  {folder ?? `由 ${list.owner_name} 共享`}
                </span>
              )}
            </span>
          </ListOption>
        ))}
      </ListBox>
      {choices.length === 0 && (
        <p className="px-2 py-4 text-center text-muted text-sm">
          {wanted ? "没有匹配的可编辑清单" : "没有其他可编辑清单"}
        </p>
      )}
    </div>
  );
}
