import type { TodoList } from "common/tasks";
import { FolderOutput, Trash2, Users } from "lucide-react";
import { memo } from "react";
import { carry } from "../drag/carrying";
import { type Drop, useDropTarget } from "../drag/useDropTarget";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { openSidebarMenu } from "./openSidebarMenu";
import { RowAction } from "./RowAction";
import { SidebarRow } from "./SidebarRow";
import { useListMoves } from "./useListMoves";

export const ListRow = memo(function ListRow({ list }: { list: TodoList }) {
  const { id, name, color } = list;
  const store = useTasksStore();
  const moves = useListMoves();
  const isCurrent = useTasks((state) => state.selectedListId === id);
  const count = useTasks((state) => state.openCounts.get(id));
  const renaming = useTasks((state) => (state.listRename?.id === id ? state.listRename : null));
  const isOwn = list.access_role === "owner";
  const isInFolder = list.folder_id !== null;
  const item = `list:${id}` as const;

  const drops: Drop[] = [
    {
      type: "list",
      place: "beside",
      self: String(id),
      drop: (dragged, position) => moves.moveBeside(list, dragged, position),
    },
    { type: "todo", place: "into", drop: (todoId) => store.dropTodosOnList(Number(todoId), list) },
  ];
  if (!isInFolder)
    drops.unshift({
      type: "sidebar-item",
      place: "beside",
      self: item,
      drop: (dragged, position) => moves.moveItemBeside(item, dragged, position),
    });

  return (
    <SidebarRow
      icon={
        <span className="flex size-4 shrink-0 items-center justify-center">
          <span className="size-2 rounded-full" style={{ backgroundColor: color }} />
        </span>
      }
      label={name}
      mark={
        list.shared && <Users size={12} role="img" aria-label="共享清单" className="shrink-0 text-faint" />
      }
      count={count}
      isCurrent={isCurrent}
      color={color}
      className={isInFolder ? "pl-4" : undefined}
      onClick={() => store.selectList(id)}
      renaming={
        renaming && {
          label: `重命名清单 ${name}`,
          name,
          value: renaming.value,
          onRename: (value) => store.renameList(id, value),
          onCancel: () => store.setState({ listRename: null }),
        }
      }
      actions={
        (isOwn || isInFolder) && (
          <>
            {isInFolder && (
              <RowAction
                icon={FolderOutput}
                label="移出文件夹"
                onClick={() => store.moveListOutOfFolder(list)}
              />
            )}
            {isOwn && <RowAction icon={Trash2} label="删除清单" onClick={() => store.deleteList(list)} />}
          </>
        )
      }
      draggable={isOwn}
      onDragStart={(event) =>
        carry(event, { list: String(id), ...(!isInFolder && { "sidebar-item": item }) })
      }
      onDragEnd={store.endDrag}
      onContextMenu={(event) => isOwn && openSidebarMenu(store, event, { kind: "list", id })}
      {...useDropTarget(item, drops)}
    />
  );
});
