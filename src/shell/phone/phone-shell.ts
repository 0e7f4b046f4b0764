import type { TodoList, TodoListFolder, TodoTag } from "common/tasks";
import { create } from "zustand";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";

interface PhoneShell {
  drawerOpen: boolean;
  quickCreateOpen: boolean;
  features: "closed" | "browsing" | "editing";
  /** None before they have loaded. */
  lists?: TodoList[];
  folders: TodoListFolder[];
  tags: TodoTag[];
  listsLoading: boolean;
}

const CLOSED: PhoneShell = {
  drawerOpen: false,
  quickCreateOpen: false,
  features: "closed",
  lists: undefined,
  folders: [],
  tags: [],
  listsLoading: false,
};

/** What the pieces of the phone shell know of each other. */
export const usePhoneShell = create<PhoneShell>(() => CLOSED);

const loads = createLatest();

const missing = () => undefined;

/** Fetches what the drawer lists. What fails leaves what was there. */
export async function loadDrawerLists() {
  const isLatest = loads.begin();
  usePhoneShell.setState({ listsLoading: true });
  const [lists, folders, tags] = await Promise.all([
    api.todoLists.list().catch(missing),
    api.todoListFolders.list().catch(missing),
    api.todos.tags().catch(missing),
  ]);
  if (!isLatest()) return;
  usePhoneShell.setState((known) => ({
    lists: lists ?? known.lists,
    folders: folders ?? known.folders,
    tags: tags ?? known.tags,
    listsLoading: false,
  }));
}

/** Forgets everything, so that the next account starts afresh. */
export function resetPhoneShell() {
  loads.cancel();
  usePhoneShell.setState(CLOSED);
}
