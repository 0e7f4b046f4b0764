/*
 * Shows the context menu for whatever list or folder the store's sidebarMenu names, at the
 * position kept there. Renaming happens elsewhere: choosing it closes the menu and sets listRename
 * or folderRename in the same update. A folder gets two more entries for its default state.
 */
import type { TodoListFolder } from "common/tasks";
import { Menu, MenuItem, MenuSeparator } from "@/core/ui";
import { useCloseOnMove } from "../menu/useCloseOnMove";
import { useTasks, useTasksStore } from "../state/TasksProvider";

/** The context menu of a list or a folder. */
export function SidebarMenu() {
  const store = useTasksStore();
  const menu = useTasks((state) => state.sidebarMenu);
  // The menu state holds just kind and id, so the item is looked up in the current data. The kind
  // must pick the array, and if the item is gone the menu renders nothing.
  const item = useTasks(
    ({ sidebarMenu, lists, folders }) =>
      sidebarMenu && (sidebarMenu.kind === "list" ? lists : folders).find(({ id }) => id === sidebarMenu.id),
  );
  const close = () => store.setState({ sidebarMenu: null });
  useCloseOnMove(menu !== null, close);

  if (!menu || !item) return null;
  const { id, name } = item;
  return (
    <Menu key={`${menu.kind}:${id}`} anchor={menu} label={name} className="w-44" onClose={close}>
      <p className="truncate px-2 py-1 text-faint text-xs">{name}</p>
      <MenuItem
        onSelect={() =>
          store.setState({
            sidebarMenu: null,
            [menu.kind === "list" ? "listRename" : "folderRename"]: { id, value: name },
          })
        }
      >
        重命名
      </MenuItem>
      {menu.kind === "folder" && <DefaultState folder={item} />}
    </Menu>
  );
}

function DefaultState({ folder: { id } }: { folder: Pick<TodoListFolder, "id"> }) {
  const store = useTasksStore();
  // Without an entry for this folder neither choice is checked.
  const stored = useTasks((state) => state.folderDefaultStates[id]);
  return (
    <>
      <MenuSeparator />
      <p className="px-2 py-1 text-faint text-xs">默认状态</p>
      <MenuItem checked={stored === "open"} onSelect={() => store.setFolderDefaultState(id, "open")}>
        默认展开
      </MenuItem>
      <MenuItem checked={stored === "closed"} onSelect={() => store.setFolderDefaultState(id, "closed")}>
        默认收起
      </MenuItem>
    </>
  );
}
