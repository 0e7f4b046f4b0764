import type { Events } from "./createEvents";
import type { MailFiles } from "./createMailFiles";
import type { Mailbox } from "./records";
import type { Servers } from "./servers/createServers";
import type { Store } from "./store/openStore";
import type { Syncs } from "./sync/createSyncs";

/** The services of the mail engine that its parts share. */
export interface MailServices {
  store: Store;
  files: MailFiles;
  events: Events;
  servers: Servers;
  syncs: Syncs;
}

/** A change by the user: stored at once, told to the listeners, and pushed to the server afterwards. */
export function change<Result>(
  { store, events, syncs }: MailServices,
  owner: Mailbox["owner"],
  work: () => Result,
): Result {
  const result = store.transaction(work);
  events.changed(owner);
  syncs.pushSoon();
  return result;
}
