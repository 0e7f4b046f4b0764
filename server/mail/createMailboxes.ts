import { Refusal } from "../core/http";
import { isAddress, oneLine } from "./mime/addresses";
import type { Mailbox, MailboxInput } from "./records";
import { DEMO_NAME, isDemoAddress } from "./servers/demo-addresses";
import { MailFailure, type MailServer, within } from "./servers/mail-server";
import type { MailServices } from "./services";
import { aliasesOf, mailboxesOf, ownedMailbox } from "./store/mailbox-rows";
import { ANSWER_WITHIN_MS } from "./sync/createMailboxSync";

async function prove(server: MailServer) {
  try {
    await within(ANSWER_WITHIN_MS, server.prove(), () => {
      throw new MailFailure("unreachable");
    });
  } catch (error) {
    // Whatever went wrong, it is what was entered that has to change.
    throw error instanceof MailFailure ? error.retold(error.message, 400) : error;
  } finally {
    server.close();
  }
}

export function createMailboxes({ store, events, servers, syncs }: MailServices) {
  const get = (owner: number, id: number) => ownedMailbox(store, owner, id);

  /** Proves reading and sending before it stores anything. A known address keeps its id and its mail. */
  async function connect(owner: number, input: MailboxInput): Promise<Mailbox> {
    const { imap, smtp, authMethod = "password" } = input;
    const address = input.address.trim();
    if (!isAddress(address)) throw new Refusal(400, "请输入有效的邮箱地址");
    const find = () =>
      mailboxesOf(store, owner).find((one) => one.address.toLowerCase() === address.toLowerCase());
    const provider =
      input.provider ?? (find()?.authMethod === authMethod ? find()?.provider : undefined) ?? "custom";
    const secret = { value: input.secret.trim() };
    await prove(servers.serverFor({ owner, address, provider, authMethod, imap, smtp }, secret));
    // Proving takes seconds, and a mailbox without an owner would sync for ever.
    store.expectOwner(owner);

    const known = find();
    const columns =
      "name, color, provider, servers, auth_method, secret, server_saves_sent, state, sync_error, server_words";
    const values = [
      isDemoAddress(address) ? DEMO_NAME : oneLine(input.name) || (known?.name ?? ""),
      input.color ?? known?.color ?? "#3b82f6",
      provider,
      JSON.stringify({ imap, smtp }),
      authMethod,
      servers.seal(secret.value),
      Number(input.serverSavesSent ?? known?.serverSavesSent ?? false),
      "connected",
      null,
      "",
    ];
    const marks = values.map(() => "?").join();
    const id = store.transaction(() => {
      if (!known) {
        const sql = `INSERT INTO mailboxes (owner, address, connected_at, ${columns}) VALUES (?, ?, ?, ${marks})`;
        return store.insert(sql, owner, address, store.now(), ...values);
      }
      store.run(`UPDATE mailboxes SET (${columns}) = (${marks}) WHERE id = ?`, ...values, known.id);
      // Another server may use the same UIDVALIDITY for other mail.
      if (known.imap.host !== imap.host || known.imap.username !== imap.username)
        store.run("UPDATE folders SET uid_validity = '' WHERE mailbox = ?", known.id);
      return known.id;
    });
    syncs.restart(id);
    events.changed(owner);
    return get(owner, id);
  }

  return {
    list: (owner: number) => mailboxesOf(store, owner),
    get,
    connect,

    /** Also waits for the first page of the inbox, for as long as there is time to answer. */
    async connectAndRead(owner: number, input: MailboxInput) {
      const deadline = performance.now() + ANSWER_WITHIN_MS;
      const { id } = await connect(owner, input);
      await syncs.of(id).firstPage(Math.max(0, deadline - performance.now()));
      return get(owner, id);
    },

    aliases: (owner: number, id: number) => aliasesOf(get(owner, id)),

    /** Unread messages in the inbox. */
    unreadCount: (owner: number, id: number) =>
      store.get<{ count: number }>(
        "SELECT count(*) AS count FROM messages WHERE mailbox = ? AND place = 'inbox' AND unread = 1",
        get(owner, id).id,
      )?.count ?? 0,

    /** Signs in with what is stored. A disconnected mailbox that is let in again goes on. */
    async test(owner: number, id: number) {
      await prove(servers.of(get(owner, id)));
      if (get(owner, id).state === "connected") return;
      store.run(
        "UPDATE mailboxes SET state = 'connected', sync_error = NULL, server_words = '' WHERE id = ?",
        id,
      );
      syncs.restart(id);
      events.changed(owner);
    },

    /**
     * A round, for which a disconnected mailbox signs in again; gives the number of new mails. After 12 s it gives the
     * count so far, and goes on.
     */
    sync: async (owner: number, id: number) => syncs.signedIn(get(owner, id).id).now(),

    /** A round to its end; fails when it takes too long. A disconnected mailbox signs in again. */
    wholeRound: async (owner: number, id: number) => syncs.signedIn(get(owner, id).id).wholeRound(),

    /** A round and the whole first fill, however long they take. */
    settled: async (owner: number, id: number) => syncs.of(get(owner, id).id).settled(),

    /** Our copy of its mail, and nothing on its server. */
    remove(owner: number, id: number) {
      syncs.close(get(owner, id).id);
      store.run("DELETE FROM mailboxes WHERE id = ?", id);
      events.changed(owner);
    },
  };
}
