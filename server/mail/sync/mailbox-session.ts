import { notFound } from "../../core/http";
import type { Events } from "../createEvents";
import type { MailFiles } from "../createMailFiles";
import type { MailSource } from "../mime/types";
import type { Mailbox } from "../records";
import type { MailServer, OpenFolder } from "../servers/mail-server";
import { folderRow } from "../store/folders";
import { storedSource, storeSource } from "../store/intake";
import type { Store } from "../store/openStore";
import type { CopyRow, FolderRow } from "../store/rows";

/** A mailbox with its server. One job at a time works on it, while the user goes on changing the shown side. */
export interface MailboxSession {
  mailbox: Mailbox;
  server: MailServer;
  store: Store;
  files: MailFiles;
  events: Events;
  /** The UIDs that have still to be fetched, by folder: those of the first fill, newest first, and what was misread. */
  backlog: Map<number, number[]>;
  /** How many mails of the first fill are fetched in one go. */
  fillAtOnce: number;
  /** The folder that was opened last. */
  opened?: { id: number; open: OpenFolder };
  /** Messages at whose appending the line was lost, and how often. */
  lostAt?: Map<number, number>;
  /** Messages that have come since the session was made, the first fill's aside. */
  received: number;
  onInboxPulled(): void;
  /** Of a mail that has arrived, the beginning alone was fetched. */
  onLargeArrival(message: number): void;
  /** A transaction; it fails once the mailbox has been removed or the server is stopping. */
  write<Result>(work: () => Result): Result;
}

/** Creates a folder that so far is only shown here. */
export async function folderOnServer(session: MailboxSession, id: number): Promise<FolderRow> {
  const folder = folderRow(session.store, id);
  if (folder.on_server) return folder;
  const path = await session.server.createFolder(folder.path);
  session.write(() => session.store.run("UPDATE folders SET path = ?, on_server = 1 WHERE id = ?", path, id));
  return folderRow(session.store, id);
}

/** Under another UIDVALIDITY our UIDs name other mails: they are forgotten before anything can be done with them. */
export async function openFolder(session: MailboxSession, id: number): Promise<OpenFolder> {
  const { store } = session;
  session.opened = undefined;
  const folder = await folderOnServer(session, id);
  const open = await session.server.open(folder.path);
  const keepsKeywords = Number(open.keepsKeywords);
  if (open.uidValidity !== folder.uid_validity || keepsKeywords !== folder.keeps_keywords)
    session.write(() => {
      if (folder.uid_validity !== null && folder.uid_validity !== open.uidValidity) {
        store.run("UPDATE copies SET uid = NULL WHERE server_folder = ?", id);
        store.run("UPDATE folders SET modseq = NULL, fill_uid = iif(filled, 0, NULL) WHERE id = ?", id);
        session.backlog.delete(id);
      }
      const sql = "UPDATE folders SET uid_validity = ?, keeps_keywords = ? WHERE id = ?";
      store.run(sql, open.uidValidity, keepsKeywords, id);
    });
  session.opened = { id, open };
  return open;
}

/** Fetches the whole of a large mail, and keeps it. `pull` finds copies again whose UIDs were forgotten. */
export async function fetchSource(
  session: MailboxSession,
  message: number,
  pull: (folder: number) => Promise<unknown>,
): Promise<MailSource> {
  const { store, files, mailbox } = session;
  const kept = storedSource(store, message);
  if (kept) return kept;
  const copies = () =>
    store.all<CopyRow>("SELECT * FROM copies WHERE message = ? AND to_append = 0", message);
  for (const { id, server_folder } of copies()) {
    const uid = () => copies().find((copy) => copy.id === id)?.uid;
    const open = await openFolder(session, server_folder);
    if (uid() === null) await pull(server_folder);
    const found = uid();
    const raw = found ? await open.source(found) : undefined;
    if (!raw) continue;
    const source = await files.takeApart(mailbox.owner, raw);
    session.write(() => storeSource(store, message, source));
    return source;
  }
  throw notFound("邮箱服务器上已经找不到这封邮件，请同步后再试");
}
