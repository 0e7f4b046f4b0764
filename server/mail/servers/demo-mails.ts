import { buildMail } from "../mime/buildMail";
import { DEMO_DOMAIN } from "./demo-domain";
import { demoLetters, NOTICE } from "./demo-letters";

export interface DemoMail {
  /** "inbox", "sent", "drafts", "archive", "spam", "bin", or the path of another folder. */
  folder: string;
  flags: string[];
  time: number;
  raw: Buffer;
}

const HOUR_MS = 3_600_000;

/** What a demonstration address begins with, oldest first. */
export async function demoMails(address: string, now: Date | number): Promise<DemoMail[]> {
  const me = { name: "", address };
  const letters = address.toLowerCase() === `demo@${DEMO_DOMAIN}` ? [...demoLetters(), NOTICE] : [NOTICE];
  const threads = new Map<string, string[]>();
  const mails: DemoMail[] = [];
  for (const letter of letters.sort((one, other) => other.hoursAgo - one.hoursAgo)) {
    const { hoursAgo, folder = "inbox", unread, starred, thread = "", ...fields } = letter;
    const time = Math.floor((Number(now) - hoursAgo * HOUR_MS) / 1000) * 1000;
    const references = threads.get(thread) ?? [];
    const { ownCopy, messageId } = await buildMail({
      from: me,
      to: [me],
      date: new Date(time),
      references,
      inReplyTo: references.at(-1),
      ...fields,
    });
    if (thread) threads.set(thread, [...references, messageId]);
    const flags = [!unread && "\\Seen", starred && "\\Flagged", folder === "drafts" && "\\Draft"];
    mails.push({ folder, flags: flags.filter((flag) => typeof flag === "string"), time, raw: ownCopy });
  }
  return mails;
}
