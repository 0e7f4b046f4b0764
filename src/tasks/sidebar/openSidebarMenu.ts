/*
 * Suppresses the browser's own response and stores item and pointer position in sidebarMenu, from
 * which SidebarMenu draws itself.
 */
import type { MouseEvent } from "react";
import type { TasksStore } from "../state/store";

export function openSidebarMenu(
  store: TasksStore,
  event: MouseEvent,
  item: { kind: "folder" | "list"; id: number },
) {
  event.preventDefault();
  event.stopPropagation();
  store.setState({ sidebarMenu: { x: event.clientX, y: event.clientY, ...item } });
}
