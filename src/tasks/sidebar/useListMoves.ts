/*
 * Translates drops in the sidebar into store calls. Two orders are involved: that of the lists
 * within a folder or outside any, and that of the sidebar's top-level items, so moving a list out
 * of a folder has to update both. Dragged values arrive as text, either a list id or a whole item
 * key.
 */
import type { TodoList, TodoListFolder } from "common/tasks";
import { useToast } from "@/core/ui";
import { listsIn, type SidebarItemKey } from "../state/sidebar-order";
import { useTasksStore } from "../state/TasksProvider";

type Position = "before" | "after";

/** What dropping a dragged list does. */
export function useListMoves() {
  const store = useTasksStore();
  const toast = useToast();
  // Reads the store at the time of the drop, not at render. An unknown id gives undefined, and the
  // callers then do nothing.
  const find = (id: string) => store.getState().lists.find((list) => list.id === Number(id));

  return {
    async moveInto(folder: TodoListFolder, dragged: string) {
      const list = find(dragged);
      // The message waits for the move and appears only if its result is truthy.
      if (list && (await store.moveListToFolder(list, folder.id)))
        toast.success(`清单已放入「${folder.name}」`);
    },
    moveBeside(target: TodoList, dragged: string, position: Position) {
      const list = find(dragged);
      if (!list || list.id === target.id) return;
      store.moveListToFolder(list, target.folder_id, { list: target, position });
      // Outside folders the order of the sidebar's items counts, which did not know this list.
      if (target.folder_id === null)
        store.reorderSidebarItems(`list:${list.id}`, `list:${target.id}`, position);
    },
    /** Takes the list out of its folder as well. */
    moveToEdge(edge: "start" | "end", dragged: string) {
      const list = find(dragged);
      if (!list) return;
      // The first list outside folders is the anchor for "start"; for "end", or when there is
      // none, no position is passed.
      const first = listsIn(store.getState().lists, null)[0];
      store.moveListToFolder(
        list,
        null,
        edge === "start" && first ? { list: first, position: "before" } : undefined,
      );
      store.moveSidebarItemToEdge(`list:${list.id}`, edge);
    },
    moveItemBeside(target: SidebarItemKey, dragged: string, position: Position) {
      store.reorderSidebarItems(dragged as SidebarItemKey, target, position);
    },
    moveItemToEdge(edge: "start" | "end", dragged: string) {
      store.moveSidebarItemToEdge(dragged as SidebarItemKey, edge);
    },
  };
}
