import type { QuickNoteTag } from "common/notes";
import { get, post, put, remove } from "./calls";

/** A tag's name is a path such as "a/b"; encoded, it stays one segment. */
const tagPath = (name: string) => `/tags/${encodeURIComponent(name)}`;

/** Tags of quick notes. */
export const tags = {
  list: () => get<QuickNoteTag[]>("/tags"),
  update: (name: string, newName: string) => put(tagPath(name), { newName }),
  merge: (name: string, target: string) =>
    post<{ updated: number }>(`${tagPath(name)}/merge`, { to: target }),
  delete: (name: string, deleteNotes = false) =>
    remove(tagPath(name) + (deleteNotes ? "?delete_notes=true" : "")),
};
