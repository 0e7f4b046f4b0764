/** What the user changes: always the shown side of copies. The caller holds the transaction and relists. */
import { FLAG } from "../servers/mail-server";
import { folderOfRole } from "./folders";
import { addCopy } from "./intake";
import type { MovableCopy, Moves } from "./moves";
import { AMONG, asList, type Store } from "./openStore";

export interface Marks {
  read?: boolean;
  starred?: boolean;
  important?: boolean;
}

/**
 * The bit for each name in `Marks`, so that a mark can be handed to `setFlag`.
 */
export const MARK_FLAGS = { read: FLAG.seen, starred: FLAG.flagged, important: FLAG.important };

/**
 * Clears the bit first and then sets it if wanted, so a repeated call changes nothing: flags 5
 * with flag 4 become 5 when set and 1 when not. Only `flags` is written. `server_flags` keeps its
 * old value, and that difference is what makes the copy match `WAITING`.
 */
export function setFlag(store: Store, messages: number[], flag: number, isSet: boolean) {
  store.run(
    `UPDATE copies SET flags = (flags & ~?) | ? WHERE message ${AMONG} AND flags & ${FLAG.deleted} = 0`,
    flag,
    isSet ? flag : 0,
    asList(messages),
  );
}

/** Oldest first. */
export const movableCopies = (store: Store, of: "thread" | "id", id: number) =>
  store.all<MovableCopy>(
    `SELECT copies.id, message, own, folder, role
    FROM messages JOIN copies ON copies.message = messages.id JOIN folders ON folders.id = copies.folder
    WHERE messages.${of} = ? AND draft = 0 AND flags & ${FLAG.deleted} = 0 ORDER BY time, message, copies.id`,
    id,
  );

export function applyMoves(store: Store, mailbox: number, thread: number, { moves, copyToInbox }: Moves) {
  for (const [copy, to] of moves) {
    // A number is a folder's id already. A role is looked up, and the folder is made if the
    // mailbox has none.
    const folder = typeof to === "number" ? to : folderOfRole(store, mailbox, to);
    store.run("UPDATE copies SET folder = ? WHERE id = ?", folder, copy.id);
  }
  // Marked as seen, because a single unseen copy would make the whole message unread.
  if (copyToInbox) addCopy(store, copyToInbox, folderOfRole(store, mailbox, "inbox"), FLAG.seen);
  // A wake time that stayed would keep the thread out of the inbox list after a move there.
  if (moves.length > 0) store.run("UPDATE threads SET wake_at = NULL WHERE id = ?", thread);
}

/** Hides the copies of a draft; the push erases them when they are due. */
export function retireDraft(store: Store, draft: number, due = 0) {
  // Copies that are hidden already match too and get the new `due`. One that stands in another
  // folder than the drafts is left alone.
  store.run(
    `UPDATE copies SET folder = NULL, due = ? WHERE message = ? AND flags & ${FLAG.deleted} = 0
      AND (folder IS NULL OR (SELECT role FROM folders WHERE id = folder) = 'drafts')`,
    due,
    draft,
  );
}
