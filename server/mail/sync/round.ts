import { isRefused, type MailFailure } from "../servers/mail-server";
import { foldersOf, takeFolders } from "../store/folders";
import type { MailboxSession } from "./mailbox-session";
import { giveUpFill, pull } from "./pull";
import { push } from "./push";

/** What is pulled after the push: the folders that it touched, the inbox too, or all. */
export type Reach = "changes" | "inbox" | "all";

async function listFolders(session: MailboxSession) {
  const listed = await session.server.listFolders();
  if (session.write(() => takeFolders(session.store, session.mailbox.id, listed)))
    session.events.changedBySync(session.mailbox.owner);
  const there = foldersOf(session.store, session.mailbox.id).filter(({ on_server }) => on_server);
  for (const folder of session.backlog.keys())
    if (!there.some(({ id }) => id === folder)) session.backlog.delete(folder);
}

/** Push, then pull. Gives the first change that the server has refused. */
export async function round(session: MailboxSession, reaches: Set<Reach>): Promise<MailFailure | undefined> {
  let reachesAll = reaches.has("all");
  if (reachesAll) await listFolders(session);
  const { touched, refusal } = await push(session);

  for (const { id, role, on_server } of foldersOf(session.store, session.mailbox.id)) {
    if (!on_server || !(reachesAll || touched.has(id) || (role === "inbox" && reaches.has("inbox"))))
      continue;
    try {
      const { hasLost } = await pull(session, id, { isQuick: !reaches.has("all") });
      if (role !== "inbox") continue;
      session.onInboxPulled();
      // What has left the inbox is most likely in another folder now.
      if (hasLost) reachesAll = true;
    } catch (error) {
      if (!isRefused(error) || role === "inbox") throw error;
      giveUpFill(session, id);
    }
  }
  return refusal;
}
