import type { TodoListFolder } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

interface StoredFolder extends Stored, Omit<TodoListFolder, "id"> {}
const FOLDER = defineKind<StoredFolder>("todo_list_folder");

/** Folders arrange an account's own view, shared lists included. */
export function createFolders({ data }: Backend) {
  const folders = data.collection(FOLDER);
  return {
    folders,
    /** The folder, or none where it was dissolved meanwhile. */
    known: (user: number, id: number | null) => (id !== null && folders.get(user, id) ? id : null),
  };
}
