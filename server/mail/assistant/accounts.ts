/*
 * Lists, adds, tests and syncs a user's mailboxes in the shape the client expects. Records of the
 * mail engine pass through one conversion on their way out, both when listed and when just added.
 * A Refusal counts as an expected failure: a test reports it as a result, and a sync of all
 * mailboxes gathers several into one. Other errors are passed on unchanged.
 */
import { toLocalDateText } from "common/days";
import type { MailAccount, MailAccountTest } from "common/mail";
import { mailProviderPresets } from "common/mail-presets";
import type { z } from "zod";
import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { mailEngine } from "../engine";
import type { Mailbox, ServerSettings } from "../records";
import type { newAccount } from "./bodies";

/**
 * Both parts are meant in the local time zone of the process: toTimeString gives text such as
 * "09:05:30 GMT+0800", of which the first five characters are kept.
 */
export function readableTime(time: number) {
  const date = new Date(time);
  return `${toLocalDateText(date)} ${date.toTimeString().slice(0, 5)}`;
}

export function createMailAccounts(backend: Backend) {
  const { mailboxes } = mailEngine(backend);

  // Empty names and server words are left undefined. The sync time is compared with null, so a
  // time of 0 would still be shown.
  const present = (mailbox: Mailbox): MailAccount => ({
    id: mailbox.id,
    email: mailbox.address,
    display_name: mailbox.name || undefined,
    provider: mailbox.provider,
    color: mailbox.color,
    is_active: mailbox.state === "connected",
    unread_count: mailboxes.unreadCount(mailbox.owner, mailbox.id),
    last_synced: mailbox.syncedAt === null ? undefined : readableTime(mailbox.syncedAt),
    sync_error: mailbox.syncError ?? undefined,
    server_words: mailbox.serverWords || undefined,
  });

  async function add(owner: number, input: z.output<typeof newAccount>) {
    // Ports 993 and 465 speak TLS from the first byte; others, such as 143 or 587, begin in plain
    // text and upgrade. A blank username falls back to the mail address, for both servers alike.
    const server = (host: string, port: number): ServerSettings => ({
      host,
      port,
      security: port === 993 || port === 465 ? "tls" : "starttls",
      username: input.username || input.email,
    });
    const preset = mailProviderPresets.find(({ smtp }) => smtp.host === input.smtp_host.toLowerCase());
    const mailbox = await mailboxes.connectAndRead(owner, {
      address: input.email,
      name: input.display_name || undefined,
      color: input.color || undefined,
      provider: input.provider,
      imap: server(input.imap_host, input.imap_port),
      smtp: server(input.smtp_host, input.smtp_port),
      // What has shown otherwise stays known when the account is entered anew.
      serverSavesSent: preset?.serverSavesSent || undefined,
      secret: input.password,
    });
    return present(mailbox);
  }

  async function test(owner: number, id: number): Promise<MailAccountTest> {
    // Outside the try, so that whatever this lookup throws reaches the caller as an error and not
    // as a failed connection test.
    mailboxes.get(owner, id);
    try {
      await mailboxes.test(owner, id);
      return { success: true, message: "连接成功" };
    } catch (error) {
      if (error instanceof Refusal) return { success: false, message: error.message, ...error.extra };
      throw error;
    }
  }

  /** One mailbox that fails keeps no other from its round, and is named. */
  async function syncAll(owner: number): Promise<number> {
    const all = mailboxes.list(owner);
    // allSettled waits for every mailbox and keeps the order of its input, so the index of a round
    // below also finds its address.
    const rounds = await Promise.allSettled(all.map(({ id }) => mailboxes.sync(owner, id)));
    const failures = rounds.flatMap((round, at) => {
      if (round.status === "fulfilled") return [];
      // Anything but a Refusal is thrown on at once, in place of the collected message.
      if (!(round.reason instanceof Refusal)) throw round.reason;
      return { text: `${all[at]?.address}：${round.reason.message}`, extra: round.reason.extra };
    });
    // A single failure keeps its extra details; with two or more they are dropped, since they
    // would describe just one of the servers.
    const [first, ...others] = failures;
    // What each of several servers has said can be read in the settings.
    if (first)
      throw new Refusal(502, failures.map(({ text }) => text).join("；"), others.length ? {} : first.extra);
    // Reached only when no round has failed; rounds of 3, 0 and 2 give 5, and no mailboxes give 0.
    return rounds.reduce((sum, round) => sum + (round.status === "fulfilled" ? round.value : 0), 0);
  }

  return { list: (owner: number) => mailboxes.list(owner).map(present), add, test, syncAll };
}
