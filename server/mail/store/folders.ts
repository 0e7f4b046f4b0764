/*
 * Keeps our rows of a mailbox's folders in step with the server's list, and makes rows for roles
 * that have no folder yet. `takeFolders` matches the listed folders with ours, updates or inserts
 * rows, drops what the server no longer has, and finally relists the messages concerned. A row
 * with `on_server` 0 exists only here for now, so its absence from the list does not remove it.
 */
import type { FolderRole } from "../records";
import type { ServerFolder } from "../servers/mail-server";
import type { Store } from "./openStore";
import { relistMessages } from "./relist";
import type { FolderRow } from "./rows";

const USUAL_PATHS: Record<FolderRole, string> = {
  inbox: "INBOX",
  sent: "Sent",
  drafts: "Drafts",
  archive: "Archive",
  spam: "Junk",
  bin: "Trash",
};

/** The inbox first. */
export const foldersOf = (store: Store, mailbox: number) =>
  store.all<FolderRow>("SELECT * FROM folders WHERE mailbox = ? ORDER BY role IS NOT 'inbox', id", mailbox);

/**
 * The cast hides a missing row, so the id must be that of an existing folder.
 */
export const folderRow = (store: Store, id: number) =>
  store.get<FolderRow>("SELECT * FROM folders WHERE id = ?", id) as FolderRow;

/** One that the server lacks is shown at once, and created there by the push. */
export const folderOfRole = (store: Store, mailbox: number, role: FolderRole) =>
  store.get<FolderRow>("SELECT id FROM folders WHERE mailbox = ? AND role = ?", mailbox, role)?.id ??
  store.insert(
    "INSERT INTO folders (mailbox, path, name, role, on_server, filled) VALUES (?, ?, ?, ?, 0, 1)",
    mailbox,
    USUAL_PATHS[role],
    USUAL_PATHS[role],
    role,
  );

/**
 * Looks at both sides of a copy, the shown and the server's. A message may come twice, which
 * `relist` evens out.
 */
const messagesIn = (store: Store, folder: number) =>
  store
    .all<{ message: number }>(
      "SELECT message FROM copies WHERE folder = ? OR server_folder = ?",
      folder,
      folder,
    )
    .map(({ message }) => message);

/** Its mail went with it. What only we have, or was on its way into a folder that can be made again, stays. */
function forgetFolder(store: Store, { id, role }: FolderRow) {
  // Copies with `to_append` 1 are not on the server yet, so the loss of the folder there does not
  // touch them.
  store.run("DELETE FROM copies WHERE server_folder = ? AND to_append = 0", id);
  store.run("UPDATE copies SET moving_to = NULL WHERE moving_to = ?", id);
  // A move into a folder without a role is undone: a copy from folder 3 that was shown in 8 is
  // shown in 3 again.
  if (!role) store.run("UPDATE copies SET folder = server_folder WHERE folder = ?", id);
  // Must come after the steps above, which decide whether anything is left. `filled` is 1 as there
  // is nothing to fetch; with 0 the mailbox would count as syncing.
  if (messagesIn(store, id).length === 0) store.run("DELETE FROM folders WHERE id = ?", id);
  else store.run("UPDATE folders SET on_server = 0, filled = 1 WHERE id = ?", id);
}

/** Takes over the server's list of folders, and says whether it was another than ours. */
export function takeFolders(store: Store, mailbox: number, listed: ServerFolder[]): boolean {
  const unmatched = new Set(foldersOf(store, mailbox));
  const touched: number[][] = [];
  for (const { path, name, role } of listed) {
    // The path decides among folders on the server, the role among those that exist only here. So
    // our own "Trash" is taken over by a listed "Deleted" with the role `bin`, and its copies stay
    // with it because the id does.
    const known =
      [...unmatched].find((folder) => folder.on_server && folder.path === path) ??
      [...unmatched].find((folder) => !folder.on_server && folder.role === role);
    if (!known) {
      const insert = "INSERT INTO folders (mailbox, path, name, role, on_server) VALUES (?, ?, ?, ?, 1)";
      store.run(insert, mailbox, path, name, role);
      // Nothing to relist, but the entry makes the result true.
      touched.push([]);
      continue;
    }
    // Otherwise the folder would be forgotten below.
    unmatched.delete(known);
    if (known.on_server && known.role === role) continue;
    store.run(
      "UPDATE folders SET path = ?, name = ?, role = ?, on_server = 1 WHERE id = ?",
      path,
      name,
      role,
      known.id,
    );
    // Labels and lists depend on the role, so the mail inside is listed anew.
    touched.push(messagesIn(store, known.id));
  }
  for (const folder of unmatched) {
    if (!folder.on_server) continue;
    // Collected before the copies are deleted, as their messages could not be found through the
    // folder afterwards.
    touched.push(messagesIn(store, folder.id));
    forgetFolder(store, folder);
  }
  relistMessages(store, touched.flat());
  return touched.length > 0;
}
