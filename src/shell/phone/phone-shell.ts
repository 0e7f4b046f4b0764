import type { TodoList, TodoListFolder, TodoTag } from "common/tasks";
import { create } from "zustand";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";

interface PhoneShell {
  drawerOpen: boolean;
  quickCreateOpen: boolean;
  features: "closed" | "browsing" | "editing";
  lists: TodoList[];
  folders: TodoListFolder[];
  tags: TodoTag[];
  listsLoading: boolean;
}

const CLOSED: PhoneShell = {
  drawerOpen: false,
  quickCreateOpen: false,
  features: "closed",
  lists: [],
  folders: [],
  tags: [],
  listsLoading: false,
};

/** What the pieces of the phone shell know of each other. */
export const usePhoneShell = create<PhoneShell>(() => CLOSED);

const loads = createLatest();

/** Fetches what the drawer lists. What was there stays when that fails. */
export async function loadDrawerLists() {
  const isLatest = loads.begin();
  usePhoneShell.setState({ listsLoading: true });
  const found = await Promise.all([api.todoLists.list(), api.todoListFolders.list(), api.todos.tags()]).catch(
    () => undefined,
  );
  if (!isLatest()) return;
  if (found) {
    const [lists, folders, tags] = found;
    usePhoneShell.setState({ lists, folders, tags });
  }
  usePhoneShell.setState({ listsLoading: false });
}

/** Forgets everything, so that the next account starts afresh. */
export function resetPhoneShell() {
  loads.cancel();
  usePhoneShell.setState(CLOSED);
}
