import type { Backend } from "../core/backend";
import { perBackend } from "../core/jobs";
import { noteLeftovers } from "../core/leftovers";
import { createDrafts } from "./createDrafts";
import { createEvents } from "./createEvents";
import { createLabels } from "./createLabels";
import { createMailboxes } from "./createMailboxes";
import { createMailFiles } from "./createMailFiles";
import { createMessages } from "./createMessages";
import { createSend } from "./createSend";
import { createThreadActions } from "./createThreadActions";
import { createThreads } from "./createThreads";
import { createServers } from "./servers/createServers";
import type { MailServices } from "./services";
import { openStore } from "./store/openStore";
import { createSyncs } from "./sync/createSyncs";

export type MailEngine = ReturnType<typeof createEngine>;

function createEngine(backend: Backend) {
  const store = openStore(backend);
  const events = createEvents();
  const files = createMailFiles(backend, store);
  const servers = createServers(backend, store, files);
  const syncs = createSyncs({ store, files, events, servers });
  const services: MailServices = { store, files, events, servers, syncs };
  const mailboxes = createMailboxes(services);
  const messages = createMessages(services);
  const drafts = createDrafts(services, messages);

  return {
    mailboxes,
    messages,
    drafts,
    files,
    threads: { ...createThreads(services), ...createThreadActions(services) },
    labels: createLabels(services),
    send: createSend(services, messages, drafts),
    changes: events.changes,
    onChange: events.onChange,
    onArrival: events.onArrival,
    /** Tells the listeners of a change that was stored beside the engine. */
    changed: events.changed,
    /** For queries of one's own. Whatever changes a copy or a label goes through the functions above. */
    store,
    demo: servers.demo,

    /** From now on mailboxes sync by themselves. */
    start: syncs.start,
    /** Does what has come due, as the started engine does every second. */
    tick: syncs.tick,
    async close() {
      await syncs.stop();
      store.close();
    },
    removeOwner(owner: number) {
      // An open event stream then finds that its sign-in has ended, also one without a mailbox.
      events.changed(owner);
      if (!store.exists()) return;
      const stored = store.transaction(() => {
        for (const { id } of mailboxes.list(owner)) mailboxes.remove(owner, id);
        servers.demo.forget(owner);
        return files.forget(owner);
      });
      noteLeftovers(backend, stored);
    },
    async reset() {
      if (!store.exists()) return;
      const closed = syncs.closeAll();
      store.transaction(() => {
        store.run("DELETE FROM mailboxes");
        servers.demo.forget();
        store.run("DELETE FROM files");
      });
      await closed;
    },
  };
}

/**
 * Both clients read one local store through this, and wait for a mail server only to connect, to send, to sync on
 * request and to open a large mail for the first time.
 */
export const mailEngine = perBackend(createEngine);
