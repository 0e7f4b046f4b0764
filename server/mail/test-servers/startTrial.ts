import { cpSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { startBackend } from "../../testing";
import { mailEngine } from "../engine";
import { buildMail } from "../mime/buildMail";
import { parseMail } from "../mime/parseMail";
import type { MailFields } from "../mime/types";
import type { Provider } from "./providers";

export const OWNER = 1;
export const MINUTE = 60_000;
const FOLDERS = ["inbox", "sent", "drafts", "archive", "spam", "bin"];

interface Letter extends Partial<MailFields> {
  folder?: string;
  flags?: string[];
  /** The subject of the mail that it answers. */
  answers?: string;
  /** Minutes before now; without it each letter is a second younger than the last. */
  age?: number;
}

const idOf = (subject: string) => `<${Buffer.from(subject).toString("hex")}@example.com>`;

export type Trial = Awaited<ReturnType<typeof startTrial>>;

/** A backend whose clock stands, and one mailbox. Mails go by their subjects. */
export async function startTrial(provider: Provider) {
  let world = startBackend();
  // A data folder with mail and without records is refused.
  world.enter("owner");
  const remote = await provider(() => mailEngine(world.backend), OWNER);
  const me = { name: "", address: remote.input.address };
  let letters = 0;
  onTestFinished(async () => {
    await trial.mail.close();
    world.close();
  });

  const trial = {
    remote,
    me,
    /** Somebody whom this mailbox can reach. */
    friend: { name: "朋友", address: me.address.replace(/^[^@]+/, "friend") },
    mailbox: 0,
    get backend() {
      return world.backend;
    },
    get mail() {
      return mailEngine(world.backend);
    },
    passTime: (milliseconds: number) => world.passTime(milliseconds),

    /** Puts a mail on the server, as another program would. */
    async put(subject: string, { folder = "inbox", flags = [], answers, age = 30, ...fields }: Letter = {}) {
      const time = trial.mail.store.now() - age * MINUTE + 1000 * letters++;
      const { ownCopy } = await buildMail({
        from: folder === "sent" || folder === "drafts" ? me : trial.friend,
        to: [me],
        subject,
        text: `正文：${subject}`,
        messageId: idOf(subject),
        inReplyTo: answers && idOf(answers),
        date: new Date(time),
        ...fields,
      });
      await remote.put(folder, ownCopy, flags, time);
    },
    async connect() {
      trial.mailbox = (await trial.mail.mailboxes.connect(OWNER, remote.input)).id;
      await trial.sync();
    },
    sync: () => trial.mail.mailboxes.settled(OWNER, trial.mailbox),

    /** Goes on from the files as they are at this moment, as after a kill. */
    async kill() {
      const folder = mkdtempSync(join(tmpdir(), "backend-"));
      cpSync(world.backend.folder, folder, { recursive: true });
      const killed = world;
      world = startBackend(killed.backend.clock.now(), folder);
      await mailEngine(killed.backend).close();
      killed.close();
    },

    /** The subjects of a list's entries. */
    list: (list: string) =>
      trial.mail.threads.list(OWNER, { list }).threads.map(({ latest }) => latest.subject),
    message(subject: string) {
      const [found, twin] = trial.mail.messages.list(OWNER, {
        places: ["inbox", "sent", "drafts", "archive", "spam", "bin"],
        where: { sql: "subject = ?", values: [subject] },
        limit: 2,
      });
      if (!found || twin) throw new Error(`${found ? "More than one" : "No"} message "${subject}"`);
      return found;
    },
    threadOf: (subject: string) => trial.mail.threads.get(OWNER, trial.message(subject).thread),
    relabel: (subject: string, labels: { add?: string[]; remove?: string[] }) =>
      trial.mail.threads.relabel(OWNER, [trial.message(subject).thread], labels),

    async held(folder: string) {
      const mails = await remote.held(folder);
      return Promise.all(mails.map(async (mail) => ({ ...mail, ...(await parseMail(mail.raw)) })));
    },
    async heldAs(folder: string, subject: string) {
      const mail = (await trial.held(folder)).find((one) => one.subject === subject);
      if (!mail) throw new Error(`No "${subject}" in ${folder}`);
      return mail;
    },
    /** All that the server holds: the sorted subjects of each folder that is not empty. */
    async onServer(...further: string[]) {
      const found: Record<string, string[]> = {};
      for (const folder of [...FOLDERS, ...further]) {
        const subjects = (await trial.held(folder)).map(({ subject }) => subject).sort();
        if (subjects.length > 0) found[folder] = subjects;
      }
      return found;
    },
  };
  return trial;
}
