/*
 * Adds a colour palette and, where it applies, a folder choice to the shared NewItemForm, which
 * owns the name, the keyboard handling and the buttons. Colour and folder live in local state and
 * join the name only when the list is created. Cancelling clears listForm in the store, which is
 * what takes the form away.
 */
import { useState } from "react";
import { classes, keepFocus, Select } from "@/core/ui";
import { LIST_COLORS } from "../rules/options";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { NewItemForm } from "./NewItemForm";

/** For one folder, or with null for a list whose folder can be chosen. */
export function NewListForm({ folderId }: { folderId: number | null }) {
  const store = useTasksStore();
  const folders = useTasks((state) => state.folders);
  const [color, setColor] = useState(LIST_COLORS[0] ?? "");
  // Starts with the given folder and stays there, since the select is shown only when folderId is
  // null. The select reports text: "7" becomes 7, while the empty choice becomes 0 and then null,
  // meaning no folder.
  const [chosenFolder, setChosenFolder] = useState(folderId);

  return (
    <NewItemForm
      kind="list"
      label="清单名称"
      onCreate={(name) => store.createList({ name, color, folder_id: chosenFolder })}
      onCancel={() => store.setState({ listForm: null })}
      takeCursor={store.openQuickAdd}
    >
      <div className="grid grid-cols-5 justify-items-center">
        {LIST_COLORS.map((choice) => (
          <button
            key={choice}
            type="button"
            aria-label={`选择颜色 ${choice}`}
            aria-pressed={choice === color}
            // The cursor stays in the name.
            onMouseDown={keepFocus}
            onClick={() => setColor(choice)}
            className="flex size-6 items-center justify-center rounded-full"
          >
            <span
              className={classes("size-3.5 rounded-full", choice === color && "outline-2 outline-offset-2")}
              style={{ backgroundColor: choice, outlineColor: choice }}
            />
          </button>
        ))}
      </div>
      {folderId === null && folders.length > 0 && (
        <Select
          aria-label="文件夹"
          className="text-sm"
          value={chosenFolder ?? ""}
          onChange={(event) => setChosenFolder(Number(event.target.value) || null)}
        >
          <option value="">不放入文件夹</option>
          {folders.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      )}
    </NewItemForm>
  );
}
