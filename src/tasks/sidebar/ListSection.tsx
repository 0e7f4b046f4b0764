/*
 * Renders the sidebar's lists and folders as one mixed sequence, between two drop zones that take
 * an item to the very start or end. The sequence comes from a stored preference reconciled with
 * the loaded folders and lists, and its keys decide which row component is used. Whether a form
 * for a new list or folder stands below is kept in the tasks store, so the heading's buttons just
 * set that state and the forms clear it on cancel.
 */
import { FolderPlus, Plus } from "lucide-react";
import { usePreferences } from "@/core/preferences";
import { IconButton } from "@/core/ui";
import { useDropTarget } from "../drag/useDropTarget";
import { readSidebarItemOrder } from "../state/sidebar-order";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { PendingSync } from "../sync/PendingSync";
import { FolderRow } from "./FolderRow";
import { ListRow } from "./ListRow";
import { NewItemForm } from "./NewItemForm";
import { NewListForm } from "./NewListForm";
import { NothingYet, SidebarHeading } from "./SidebarHeading";
import { useListMoves } from "./useListMoves";

export function ListSection() {
  const store = useTasksStore();
  // With no form open the optional chain gives undefined, which is not null, so nothing shows. A
  // form opened for a folder carries that folder's id and does not show here either.
  const isListFormOpen = useTasks((state) => state.listForm?.folderId === null);
  const isFolderFormOpen = useTasks((state) => state.folderFormOpen);
  return (
    <section aria-label="清单">
      <SidebarHeading title="清单">
        <PendingSync />
        <IconButton size="sm" label="新建清单文件夹" onClick={() => store.setState({ folderFormOpen: true })}>
          <FolderPlus size={14} />
        </IconButton>
        <IconButton size="sm" label="新建清单" onClick={() => store.openListForm(null)}>
          <Plus size={14} />
        </IconButton>
      </SidebarHeading>
      <EdgeZone edge="start" />
      <Items />
      <EdgeZone edge="end" />
      {isListFormOpen && <NewListForm folderId={null} />}
      {isFolderFormOpen && (
        <NewItemForm
          kind="folder"
          label="文件夹名称"
          onCreate={store.createFolder}
          onCancel={() => store.setState({ folderFormOpen: false })}
        />
      )}
    </section>
  );
}

/** The folders, and the lists outside folders among them. */
function Items() {
  const { getPref } = usePreferences();
  const lists = useTasks((state) => state.lists);
  const folders = useTasks((state) => state.folders);
  const order = readSidebarItemOrder(getPref("todoSidebarItemOrder", "[]"), folders, lists);
  // Everybody has an inbox: without it the lists are not known.
  if (order.length === 0) return lists.length > 0 && <NothingYet>暂无清单</NothingYet>;
  return order.map((key) => {
    // A key such as "folder:3" splits into the kind "folder" and the id "3". The id is text, hence
    // the Number() before it is compared with ===.
    const [kind, id] = key.split(":");
    if (kind === "folder") {
      const folder = folders.find((each) => each.id === Number(id));
      // A key whose folder is not found renders nothing instead of failing.
      return folder && <FolderRow key={key} folder={folder} lists={lists} />;
    }
    const list = lists.find((each) => each.id === Number(id));
    return list && <ListRow key={key} list={list} />;
  });
}

/** Grows while something is dragged over it, so that the first and the last place are easy to hit. */
function EdgeZone({ edge }: { edge: "start" | "end" }) {
  const moves = useListMoves();
  // The two kinds carry different data: a "sidebar-item" brings a whole key such as "list:7", a
  // "list" brings the bare id "7". Swapping the two handlers would break the lookup.
  const dropTarget = useDropTarget(`edge:${edge}`, [
    { type: "sidebar-item", place: "into", drop: (dragged) => moves.moveItemToEdge(edge, dragged) },
    { type: "list", place: "into", drop: (dragged) => moves.moveToEdge(edge, dragged) },
  ]);
  return (
    <div
      {...dropTarget}
      className="relative -my-0.5 flex h-1.5 items-center justify-center overflow-hidden text-accent text-xs transition-[height] data-drop:h-8"
    >
      {dropTarget["data-drop"] && (edge === "start" ? "放到最前" : "放到最后")}
    </div>
  );
}
