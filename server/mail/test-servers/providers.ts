/** The mailboxes that the engine is tried on, each with a second mail program that looks at it and changes it. */
import { afterAll, beforeAll, onTestFinished, vi } from "vitest";
// biome-ignore lint/style/noRestrictedImports: no room, but the script that installs it for the tests
import { findDovecot } from "../../../scripts/dovecot.mjs";
import type { MailEngine } from "../engine";
import type { MailboxInput } from "../records";
import { DEMO_DOMAIN } from "../servers/demo-domain";
import { flagsOfNames, namesOfFlags } from "../servers/mail-server";
import { type Certificate, type Dovecot, makeCertificate, PASSWORD, startDovecot } from "./startDovecot";
import { startRelay } from "./startRelay";
import { DOMAIN, type Smtp, startSmtp } from "./startSmtp";

/**
 * A mail as its folder has it at the moment of the call. Both providers bring `flags` into the
 * same form through `namesOfFlags`, so one expectation fits either.
 */
interface Held {
  uid: number;
  flags: string[];
  raw: Buffer;
}

/** Folders go by their roles, or else by their paths. */
interface Remote {
  input: MailboxInput;
  put(folder: string, raw: Buffer, flags: string[], time: number): Promise<unknown>;
  held(folder: string): Promise<Held[]>;
  setFlags(folder: string, uid: number, flags: string[]): Promise<unknown>;
  erase(folder: string, uid: number): Promise<unknown>;
  /** With its mail. */
  removeFolder(folder: string): Promise<unknown>;
  setCut(isCut: boolean): void;
  sent(): { recipients: string[]; raw: Buffer }[];
}

/** Sets a new mailbox up. The engine is asked for each time, since a test may restart it. */
export type Provider = (engine: () => MailEngine, owner: number) => Promise<Remote>;

export const demoProvider: Provider = async (engine, owner) => {
  const address = `me@${DEMO_DOMAIN}`;
  const server = { host: "anything", port: 1, security: "tls", username: address } as const;
  // Looked up at each call through `engine()` instead of once, so that the id comes from the
  // engine that runs now.
  const id = (folder: string) => engine().demo.folder(owner, address, folder).id;
  engine().store.transaction(() => {
    for (const role of ["inbox", "sent", "drafts", "spam", "bin", "archive"]) id(role);
  });
  const uids = (folder: string) =>
    engine().store.all<{ uid: number }>(
      "SELECT uid FROM demo_mails WHERE folder = ? ORDER BY uid",
      id(folder),
    );
  return {
    input: { address, imap: server, smtp: server, secret: PASSWORD },
    put: async (folder, raw, flags, time) =>
      engine().demo.put(id(folder), { raw, flags: flagsOfNames(flags), time }),
    held: async (folder) =>
      uids(folder).flatMap(({ uid }) => {
        const sql = "SELECT flags, raw FROM demo_mails WHERE folder = ? AND uid = ?";
        const mail = engine().store.get<{ flags: number; raw: Buffer }>(sql, id(folder), uid);
        return mail ? { uid, flags: namesOfFlags(mail.flags), raw: mail.raw } : [];
      }),
    async setFlags(folder, uid, flags) {
      const { store, demo } = engine();
      const sql = "UPDATE demo_mails SET flags = ?, modseq = ? WHERE folder = ? AND uid = ?";
      // `touch` runs before the update but within the same transaction, and the number it returns
      // becomes the mail's `modseq`, so flags and number change together.
      store.transaction(() => store.run(sql, flagsOfNames(flags), demo.touch(id(folder)), id(folder), uid));
    },
    async erase(folder, uid) {
      const { store, demo } = engine();
      store.transaction(() => {
        store.run("DELETE FROM demo_mails WHERE folder = ? AND uid = ?", id(folder), uid);
        demo.touch(id(folder));
      });
    },
    removeFolder: async (folder) => engine().store.run("DELETE FROM demo_folders WHERE id = ?", id(folder)),
    setCut: (isCut) => void engine().demo.troubles.set(owner, isCut ? { failure: "unreachable" } : {}),
    sent: () => engine().demo.sent(owner),
  };
};

/**
 * `archive` has a path but is not among the folders that `settings` has Dovecot make, so the first
 * `put` creates it. What is no key here, such as `work/bills`, goes by its path, with dots:
 * `work.bills`.
 */
const PATHS: Record<string, string> = {
  inbox: "INBOX",
  sent: "Sent",
  drafts: "Drafts",
  spam: "Junk",
  bin: "Trash",
  archive: "Archive",
};

const dovecotProgram = findDovecot().path;
/** Where CI is set they run, and fail, without it. */
export const skipsDovecot = !dovecotProgram && !process.env.CI;

/** Call it in a `describe`: the servers run for as long as that does. */
export function useDovecot(options: () => Parameters<typeof startDovecot>[2] = () => ({})) {
  // Empty until `beforeAll` has run, and filled in place so that the returned object and
  // `provider` see the same servers. Read its fields in tests or hooks, not while the cases are
  // being declared.
  const servers = {} as { certificate: Certificate; dovecot: Dovecot; smtp: Smtp };
  let count = 0;
  beforeAll(async () => {
    const certificate = makeCertificate();
    vi.stubEnv("MAIL_CA_FILE", certificate.file);
    vi.stubEnv("MAIL_PRIVATE_HOSTS", "localhost, 127.0.0.1");
    // `options` is called only now, so it may hold what an earlier `beforeAll` has found out, such
    // as a `tokenUrl`.
    const dovecot = await startDovecot(dovecotProgram ?? "dovecot", certificate, options());
    Object.assign(servers, { certificate, dovecot, smtp: await startSmtp(certificate) });
  });
  afterAll(async () => {
    await Promise.all([servers.dovecot.stop(), servers.smtp.stop()]);
    servers.certificate.remove();
  });

  const provider: Provider = async () => {
    // A new address is a new mailbox, as Dovecot takes every name with the right password: first
    // `me1`, then `me2`. So the tests of one `describe` share the servers without seeing each
    // other's mail.
    const address = `me${++count}@${DOMAIN}`;
    // The engine is given the ports of the two relays, while `client` goes to Dovecot directly.
    // After `setCut(true)` it can still change the mailbox while the engine is cut off.
    const [client, imap, smtp] = await Promise.all([
      servers.dovecot.client(address),
      startRelay(servers.dovecot.ports.tls),
      startRelay(servers.smtp.port),
    ]);
    onTestFinished(() => {
      client.close();
      imap.stop();
      smtp.stop();
    });
    const pathOf = (folder: string) => PATHS[folder] ?? folder.replaceAll("/", ".");
    // Uids and ranges count within the folder that is open, so `held`, `setFlags` and `erase` each
    // open theirs first.
    const open = (folder: string) => client.mailboxOpen(pathOf(folder));
    const exists = async (folder: string) =>
      (await client.list()).some(({ path }) => path === pathOf(folder));
    // By name, since the certificate holds for `localhost` and not for the address.
    const server = { host: "localhost", username: address };
    return {
      input: {
        address,
        imap: { ...server, port: imap.port, security: "tls" },
        smtp: { ...server, port: smtp.port, security: "starttls" },
        secret: PASSWORD,
      },
      async put(folder, raw, flags, time) {
        if (folder !== "inbox" && !(await exists(folder))) await client.mailboxCreate(pathOf(folder));
        await client.append(pathOf(folder), raw, flags, new Date(time));
      },
      async held(folder) {
        // A missing folder counts as empty, and an empty one is not asked, as `1:*` would have no
        // mail to point to.
        if (!(await exists(folder)) || (await open(folder)).exists === 0) return [];
        return (await client.fetchAll("1:*", { uid: true, flags: true, source: true })).map((mail) => ({
          uid: mail.uid,
          flags: namesOfFlags(flagsOfNames(mail.flags)),
          raw: mail.source as Buffer,
        }));
      },
      setFlags: (folder, uid, flags) =>
        open(folder).then(() => client.messageFlagsSet([uid], flags, { uid: true })),
      erase: (folder, uid) => open(folder).then(() => client.messageDelete([uid], { uid: true })),
      // Opens the inbox so that the folder to be deleted is not the one that `client` has open.
      removeFolder: (folder) => open("inbox").then(() => client.mailboxDelete(pathOf(folder))),
      setCut(isCut) {
        imap.setCut(isCut);
        smtp.setCut(isCut);
      },
      // The mailboxes of a `describe` share one `received`, so the sender on the envelope tells
      // whose mail it is.
      sent: () => servers.smtp.received.filter(({ from }) => from === address),
    };
  };
  return { servers, provider };
}
