import { bySortOrder, orderAfter } from "common/sort-order";
import type { TodoListFolder } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";
import { defineKind } from "../core/kinds";
import { createLists } from "./lists";

interface StoredFolder extends Stored, Omit<TodoListFolder, "id"> {}
const FOLDER = defineKind<StoredFolder>("todo_list_folder");

const show = ({ id, name, sort_order }: TodoListFolder): TodoListFolder => ({ id, name, sort_order });
const missing = () => notFound("文件夹不存在或已被删除");

/** Folders arrange an account's own view, shared lists included. */
export function createFolders(backend: Backend) {
  const folders = backend.data.collection(FOLDER);
  const { lists, memberships } = createLists(backend);
  return {
    /** The folder, or none where it was dissolved meanwhile. */
    known: (user: number, id: number | null) => (id !== null && folders.get(user, id) ? id : null),
    list: (user: number) => folders.list(user).map(show).sort(bySortOrder),
    create: (user: number, name: string) =>
      show(folders.insert(user, { name, sort_order: orderAfter(folders.list(user)) })),
    change(user: number, id: number, patch: Partial<Omit<TodoListFolder, "id">>) {
      if (!folders.get(user, id)) throw missing();
      return show(folders.update(user, id, patch));
    },
    /** Its lists stay. Call it in a transaction. */
    dissolve(user: number, id: number) {
      if (!folders.remove(user, id)) throw missing();
      for (const list of lists.list(user)) {
        if (list.folder_id === id) lists.update(user, list.id, { folder_id: null });
      }
      for (const place of memberships.list(user)) {
        if (place.folder_id === id) memberships.update(user, place.id, { folder_id: null });
      }
    },
  };
}
