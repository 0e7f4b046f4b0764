import { parseJsonList } from "common/json";
import { bySortOrder } from "common/sort-order";
import type { TodoList, TodoListFolder } from "common/tasks";
import { isInboxList } from "../rules/lists";

/** A folder, or a list outside any folder. */
export type SidebarItemKey = `folder:${number}` | `list:${number}`;

export const inOrder = <Item extends { id: number; sort_order: number }>(items: Item[]): Item[] =>
  items.toSorted(bySortOrder);

/** The lists of a folder, or with null those outside any folder, in their order. The inbox stands elsewhere. */
export const listsIn = (lists: TodoList[], folderId: number | null) =>
  inOrder(lists.filter((list) => list.folder_id === folderId && !isInboxList(list)));

/** The stored order as far as its items still exist, then the others. */
export function readSidebarItemOrder(
  text: string,
  folders: TodoListFolder[],
  lists: TodoList[],
): SidebarItemKey[] {
  const current = [
    ...folders.map(({ id }): SidebarItemKey => `folder:${id}`),
    ...listsIn(lists, null).map(({ id }): SidebarItemKey => `list:${id}`),
  ];
  const known = (parseJsonList(text) as SidebarItemKey[]).filter((key) => current.includes(key));
  return [...new Set<SidebarItemKey>([...known, ...current])];
}

/** The items with one of them moved beside another; unchanged when either is missing. */
export function moveBeside<Item>(items: Item[], moved: Item, target: Item, position: "before" | "after") {
  if (moved === target || !items.includes(moved) || !items.includes(target)) return items;
  const rest = items.filter((item) => item !== moved);
  rest.splice(rest.indexOf(target) + (position === "after" ? 1 : 0), 0, moved);
  return rest;
}
