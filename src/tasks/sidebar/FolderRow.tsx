import type { TodoList, TodoListFolder } from "common/tasks";
import { Folder, FolderMinus, FolderOpen, Plus } from "lucide-react";
import { memo } from "react";
import { carry } from "../drag/carrying";
import { useDropTarget } from "../drag/useDropTarget";
import { useOpenByHolding } from "../drag/useOpenByHolding";
import { listsIn } from "../state/sidebar-order";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { ListRow } from "./ListRow";
import { NewListForm } from "./NewListForm";
import { openSidebarMenu } from "./openSidebarMenu";
import { RowAction } from "./RowAction";
import { SidebarRow } from "./SidebarRow";
import { useListMoves } from "./useListMoves";

export const FolderRow = memo(function FolderRow({
  folder,
  lists: all,
}: {
  folder: TodoListFolder;
  /** Of all folders. */
  lists: TodoList[];
}) {
  const { id, name } = folder;
  const store = useTasksStore();
  const moves = useListMoves();
  const isOpen = useTasks((state) => !state.collapsedFolders.has(id));
  const hasForm = useTasks((state) => state.listForm?.folderId === id);
  const renaming = useTasks((state) => (state.folderRename?.id === id ? state.folderRename : null));
  const lists = listsIn(all, id);
  const item = `folder:${id}` as const;
  const Icon = isOpen ? FolderOpen : Folder;

  const dropTarget = useDropTarget(item, [
    // Lists outside folders are items of the sidebar as well; here they go inside.
    { type: "list", place: "into", drop: (dragged) => moves.moveInto(folder, dragged) },
    {
      type: "sidebar-item",
      place: "beside",
      self: item,
      drop: (dragged, position) => moves.moveItemBeside(item, dragged, position),
    },
  ]);

  const holding = useOpenByHolding(!isOpen, () => store.toggleFolder(id));

  return (
    <div {...dropTarget}>
      <SidebarRow
        icon={<Icon size={16} strokeWidth={1.75} className="shrink-0 text-muted" />}
        label={name}
        count={lists.length}
        isOpen={isOpen}
        onClick={() => store.toggleFolder(id)}
        renaming={
          renaming && {
            label: `重命名文件夹 ${name}`,
            name,
            value: renaming.value,
            onRename: (value) => store.renameFolder(id, value),
            onCancel: () => store.setState({ folderRename: null }),
          }
        }
        actions={
          <>
            <RowAction
              icon={Plus}
              label={`在文件夹${name}中新建清单`}
              title={`在「${name}」中新建清单`}
              onClick={() => store.openListForm(id)}
            />
            <RowAction
              icon={FolderMinus}
              label="解散文件夹（不会删除清单）"
              onClick={() => store.dissolveFolder(folder)}
            />
          </>
        }
        {...holding}
        draggable
        onDragStart={(event) => carry(event, { folder: String(id), "sidebar-item": item })}
        onDragEnd={store.endDrag}
        onContextMenu={(event) => openSidebarMenu(store, event, { kind: "folder", id })}
      />
      {isOpen && lists.map((list) => <ListRow key={list.id} list={list} />)}
      {isOpen && hasForm && <NewListForm folderId={id} />}
    </div>
  );
});
