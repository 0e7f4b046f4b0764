/*
 * Reads mailboxes from the store and turns their rows into the form that the rest of the engine
 * uses. Every read goes through `SELECT` and `toMailbox`, so the state of syncing is worked out
 * the same way everywhere. Listing an owner's mailboxes first asks whether the database file
 * exists, so that it does not create one.
 */
import { notFound } from "../../core/http";
import type { Address } from "../mime/types";
import type { Mailbox } from "../records";
import { demoAlias, isDemoAddress } from "../servers/demo-addresses";
import type { Store } from "./openStore";

interface MailboxRow
  extends Pick<Mailbox, "id" | "owner" | "address" | "name" | "color" | "provider" | "state"> {
  /**
   * JSON with the `imap` and `smtp` settings, spread into the mailbox.
   */
  servers: string;
  auth_method: Mailbox["authMethod"];
  server_saves_sent: number;
  sync_error: string | null;
  server_words: string;
  synced_at: number | null;
  connected_at: number;
  /**
   * 1 while at least one folder has `filled` 0.
   */
  unfilled: number;
}

/**
 * Ends after the table name, so that each caller can add its own WHERE.
 */
const SELECT = `SELECT *, EXISTS (SELECT 1 FROM folders WHERE mailbox = mailboxes.id AND filled = 0) AS unfilled
  FROM mailboxes`;

/**
 * A mailbox counts as syncing until it was synced once and all its folders are filled, but an
 * error ends that: with `synced_at` set and `unfilled` 1 it is syncing, and with a `sync_error` as
 * well it is not.
 */
const toMailbox = (row: MailboxRow): Mailbox => ({
  id: row.id,
  owner: row.owner,
  address: row.address,
  name: row.name,
  color: row.color,
  provider: row.provider,
  ...(JSON.parse(row.servers) as Pick<Mailbox, "imap" | "smtp">),
  serverSavesSent: Boolean(row.server_saves_sent),
  authMethod: row.auth_method,
  state: row.state,
  syncing: row.sync_error === null && (row.synced_at === null || Boolean(row.unfilled)),
  syncError: row.sync_error,
  serverWords: row.server_words,
  syncedAt: row.synced_at,
  connectedAt: row.connected_at,
});

/** In the order of connecting. */
export const mailboxesOf = (store: Store, owner: number) =>
  store.exists() ? store.all<MailboxRow>(`${SELECT} WHERE owner = ? ORDER BY id`, owner).map(toMailbox) : [];

/** Whoever owns it. */
export function mailboxById(store: Store, id: number): Mailbox {
  const row = store.get<MailboxRow>(`${SELECT} WHERE id = ?`, id);
  if (!row) throw notFound("邮箱账号不存在");
  return toMailbox(row);
}

export function ownedMailbox(store: Store, owner: number, id: number): Mailbox {
  const mailbox = mailboxById(store, id);
  // The same error as for an id that does not exist, so both cases look alike to the caller.
  if (mailbox.owner !== owner) throw notFound("邮箱账号不存在");
  return mailbox;
}

/** The addresses that it may send from, its own first. */
export const aliasesOf = ({ address, name }: Mailbox): [Address, ...Address[]] => [
  { name, address },
  ...(isDemoAddress(address) ? [{ name, address: demoAlias(address) }] : []),
];

/**
 * Upper and lower case make no difference, in either address.
 */
export const isAliasOf = (mailbox: Mailbox, address: string) =>
  aliasesOf(mailbox).some((alias) => alias.address.toLowerCase() === address.toLowerCase());
