import { EventEmitter } from "node:events";
import type { MailFiles } from "../createMailFiles";
import type { FolderRole } from "../records";
import type { Store } from "../store/openStore";
import { demoHome } from "./demo-addresses";
import { demoMails } from "./demo-mails";
import { BEGINNING_BYTES, flagsOfNames, type MailFailure } from "./mail-server";

const PATHS: Record<string, string> = {
  inbox: "INBOX",
  sent: "已发送",
  drafts: "草稿箱",
  archive: "归档",
  spam: "垃圾邮件",
  bin: "已删除",
} satisfies Record<FolderRole, string>;

const KEPT_SENT = 20;
/** A row of the database is written in one go, while everybody waits. */
const LARGEST_ROW = 2 ** 20;

export interface DemoMail {
  raw: Buffer;
  /** Where the whole mail lies, of which `raw` is the beginning. */
  file?: number | null;
  flags?: number;
  time?: number;
}

export interface DemoFolder {
  id: number;
  path: string;
  role: FolderRole | null;
  modseq: number;
}

/** What a test makes of one user's demonstration mailboxes. */
export interface Trouble {
  delay?: number;
  failure?: MailFailure["kind"];
  /** What a real server would have said to it. */
  words?: string;
}

export type DemoPost = ReturnType<typeof createDemoPost>;

/** What stands in place of a server for the demonstration mailboxes: folders, UIDs, flags and raw mails. */
export function createDemoPost(store: Store, files: MailFiles) {
  const signals = new EventEmitter().setMaxListeners(0);
  const troubles = new Map<number, Trouble>();
  let sent: { owner: number; from: string; recipients: string[]; raw: Buffer }[] = [];

  const folders = (owner: number, address: string) =>
    store.all<DemoFolder>(
      "SELECT * FROM demo_folders WHERE owner = ? AND address = ? ORDER BY id",
      owner,
      demoHome(address),
    );

  /** By its role or its path; made if it is missing. */
  function folder(owner: number, address: string, name: string): DemoFolder {
    store.expectOwner(owner);
    const path = PATHS[name] ?? name;
    const sql = "INSERT OR IGNORE INTO demo_folders (owner, address, path, role) VALUES (?, ?, ?, ?)";
    store.run(sql, owner, demoHome(address), path, name in PATHS ? name : null);
    return folders(owner, address).find((one) => one.path === path) as DemoFolder;
  }

  /** Gives the folder's next MODSEQ, and tells whoever watches it. */
  function touch(id: number) {
    store.run("UPDATE demo_folders SET modseq = modseq + 1 WHERE id = ?", id);
    signals.emit(String(id));
    return store.get<DemoFolder>("SELECT modseq FROM demo_folders WHERE id = ?", id)?.modseq ?? 0;
  }

  /** Gives the UID. */
  const put = (id: number, { raw, file = null, flags = 0, time = store.now() }: DemoMail) =>
    store.transaction(() => {
      store.run("UPDATE demo_folders SET last_uid = last_uid + 1 WHERE id = ?", id);
      const uid =
        store.get<{ last_uid: number }>("SELECT last_uid FROM demo_folders WHERE id = ?", id)?.last_uid ?? 0;
      const sql = "INSERT INTO demo_mails VALUES (?, ?, ?, ?, ?, ?, ?)";
      store.run(sql, id, uid, flags, touch(id), Math.floor(time / 1000) * 1000, raw, file);
      return uid;
    });

  const prepare = async (owner: number, raw: Buffer): Promise<DemoMail> =>
    raw.length <= LARGEST_ROW
      ? { raw }
      : { raw: raw.subarray(0, BEGINNING_BYTES), file: await files.keepRaw(owner, raw) };

  /** Sets a mailbox up with its first mail, unless it is there. */
  async function furnish(owner: number, address: string) {
    if (folders(owner, address).length > 0) return;
    const mails = await demoMails(demoHome(address), store.now());
    if (folders(owner, address).length > 0) return;
    store.transaction(() => {
      for (const role of Object.keys(PATHS)) folder(owner, address, role);
      for (const mail of mails)
        put(folder(owner, address, mail.folder).id, { ...mail, flags: flagsOfNames(mail.flags) });
    });
  }

  return {
    folders,
    folder,
    touch,
    put,
    /** A raw mail of any size, ready to be put. */
    prepare,
    whole: async ({ raw, file }: DemoMail) => (file ? files.readRaw(file) : raw),
    furnish,
    signals,
    troubles,
    noteSent(mail: (typeof sent)[number]) {
      sent = [...sent.slice(1 - KEPT_SENT), mail];
    },
    /** The latest mails that went out, for tests. */
    sent: (owner: number) => sent.filter((mail) => mail.owner === owner),
    /** Of one user, or of all. */
    forget(owner?: number) {
      store.run("DELETE FROM demo_folders WHERE owner = coalesce(?, owner)", owner ?? null);
      sent = sent.filter((mail) => mail.owner !== (owner ?? mail.owner));
      if (owner === undefined) troubles.clear();
      else troubles.delete(owner);
    },
  };
}
