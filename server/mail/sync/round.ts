import { isRefused, type MailFailure } from "../servers/mail-server";
import { foldersOf, takeFolders } from "../store/folders";
import type { Line } from "./line";
import { giveUpFill, pull } from "./pull";
import { push } from "./push";

/** What is pulled after the push: the folders that it touched, the inbox too, or all. */
export type Reach = "changes" | "inbox" | "all";

async function listFolders(line: Line) {
  const listed = await line.server.listFolders();
  if (line.write(() => takeFolders(line.store, line.mailbox.id, listed)))
    line.events.changedBySync(line.mailbox.owner);
  const there = foldersOf(line.store, line.mailbox.id).filter(({ on_server }) => on_server);
  for (const folder of line.backlog.keys())
    if (!there.some(({ id }) => id === folder)) line.backlog.delete(folder);
}

/** Push, then pull. Gives the first change that the server has refused. */
export async function round(line: Line, reaches: Set<Reach>): Promise<MailFailure | undefined> {
  let reachesAll = reaches.has("all");
  if (reachesAll) await listFolders(line);
  const { touched, refusal } = await push(line);

  for (const { id, role, on_server } of foldersOf(line.store, line.mailbox.id)) {
    if (!on_server || !(reachesAll || touched.has(id) || (role === "inbox" && reaches.has("inbox"))))
      continue;
    try {
      const { hasLost } = await pull(line, id, { isQuick: !reaches.has("all") });
      if (role !== "inbox") continue;
      line.onInboxPulled();
      // What has left the inbox is most likely in another folder now.
      if (hasLost) reachesAll = true;
    } catch (error) {
      if (!isRefused(error) || role === "inbox") throw error;
      giveUpFill(line, id);
    }
  }
  return refusal;
}
