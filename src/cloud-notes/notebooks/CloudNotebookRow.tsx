/*
 * Draws one notebook in the sidebar with its menu, or a name form in its place while it is
 * renamed. A click makes the notebook the list's filter. A note dropped on the row moves into the
 * notebook, and another notebook dropped on it is placed before it. Changes go through the store;
 * a download also reports through toasts.
 */
import type { CloudNotebook } from "common/cloud-notes";
import { Download, Notebook, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { MenuItem, MenuRow, Select, Spinner, useToast } from "@/core/ui";
import { downloadNotebookFile } from "../download/downloadNotebookFile";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { isDefaultNotebook } from "../state/snapshots";
import { CloudSidebarEntry } from "./CloudSidebarEntry";
import { dragSource, dropTarget, NOTE_DRAG_TYPE, NOTEBOOK_DRAG_TYPE } from "./dragging";
import { NameForm } from "./NameForm";

/**
 * For the default notebook this menu holds the download alone; moving, renaming and deleting are
 * left out.
 */
function NotebookMenu({
  notebook,
  close,
  rename,
}: {
  notebook: CloudNotebook;
  close(): void;
  rename(): void;
}) {
  const store = useCloudNotesStore();
  const toast = useToast();
  const groups = useCloudNotes((state) => state.groupList);
  // Kept in the store because the menu closes as soon as the download starts; opened again, it
  // still shows the spinner.
  const isDownloading = useCloudNotes((state) => state.downloadingNotebooks.includes(notebook.id));
  // Wraps an action so that the menu closes before it runs.
  const closing = (action: () => void) => () => {
    close();
    action();
  };

  async function download() {
    // Built from the latest state, so downloads of several notebooks can overlap: with 3 running,
    // starting 7 gives [3, 7], and when 3 ends [7] is left.
    store.setState((state) => ({ downloadingNotebooks: [...state.downloadingNotebooks, notebook.id] }));
    await downloadNotebookFile(notebook.name, () => store.saveOpenNoteOf(notebook), toast);
    store.setState((state) => ({
      downloadingNotebooks: state.downloadingNotebooks.filter((id) => id !== notebook.id),
    }));
  }

  return (
    <>
      <div title="将此笔记本的全部笔记下载为 Markdown 文件">
        <MenuItem
          icon={isDownloading ? <Spinner size={14} /> : <Download size={14} />}
          disabled={isDownloading}
          onSelect={closing(download)}
        >
          {isDownloading ? "下载中…" : "下载笔记本"}
        </MenuItem>
      </div>
      {!isDefaultNotebook(notebook.name) && (
        <>
          <MenuRow className="my-1">
            <Select
              aria-label="所在分组"
              value={notebook.group_id ?? ""}
              onChange={({ target }) => {
                close();
                // The value of an option is text. The one for "未分组" becomes 0 and then null, which
                // means no group, while "12" becomes 12.
                void store.moveNotebook(notebook.id, Number(target.value) || null);
              }}
            >
              <option value="">未分组</option>
              {groups.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </Select>
          </MenuRow>
          <MenuItem icon={<Pencil size={14} />} onSelect={closing(rename)}>
            编辑名称
          </MenuItem>
          <MenuItem
            danger
            icon={<Trash2 size={14} />}
            onSelect={closing(() => store.deleteNotebook(notebook))}
          >
            删除笔记本
          </MenuItem>
        </>
      )}
    </>
  );
}

export function CloudNotebookRow({ notebook }: { notebook: CloudNotebook }) {
  const store = useCloudNotesStore();
  const { id, name, group_id, count } = notebook;
  // The filter holds a name and not an id, so the comparison does too.
  const isActive = useCloudNotes((state) => state.activeNotebook === name);
  const [isRenaming, setRenaming] = useState(false);
  // Stands after all the hooks, which must run on every render. While the form is shown there is
  // no row to drag or to drop on.
  if (isRenaming)
    return (
      <NameForm
        kind="笔记本"
        name={name}
        submit={(next) => store.renameNotebook(notebook, next)}
        close={() => setRenaming(false)}
      />
    );
  return (
    <CloudSidebarEntry
      icon={<Notebook size={15} />}
      label={name}
      count={count}
      countLabel={`${name}笔记数量`}
      active={isActive}
      button={{ onClick: () => store.selectCloudFilter(name, "", false) }}
      menu={{
        label: `管理笔记本${name}`,
        // The renaming state lives in the row, as the menu is gone by the time the form appears.
        items: (close) => <NotebookMenu notebook={notebook} close={close} rename={() => setRenaming(true)} />,
      }}
      {...dragSource(NOTEBOOK_DRAG_TYPE, id)}
      {...dropTarget({
        [NOTE_DRAG_TYPE]: { take: (noteId) => store.moveNote(noteId, name) },
        [NOTEBOOK_DRAG_TYPE]: {
          // The mark does not depend on the pointer's half, as take can only place a notebook
          // before this one.
          place: () => "before",
          // The moved notebook also takes on this one's group: dropped on a row of group 4 it
          // joins group 4, and on an ungrouped row it leaves its own.
          take: (movedId) => store.moveNotebook(movedId, group_id, id),
        },
      })}
    />
  );
}
