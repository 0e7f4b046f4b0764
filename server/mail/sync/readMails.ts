import { setImmediate as nextTurn } from "node:timers/promises";
import { BEGINNING_BYTES, type FetchedMail, isRefused, type OpenFolder } from "../servers/mail-server";
import { type Digest, digest } from "../store/intake";

const YIELD_EVERY_MS = 1;

export type ReadMail = Pick<FetchedMail, "uid" | "flags" | "time"> & { mail: Digest };

/** A mail that the server cannot give must not keep back those beside it. */
async function* fetchWhatCanBe(open: OpenFolder, uids: number[]): AsyncIterable<FetchedMail> {
  const wanted = new Set(uids);
  try {
    for await (const mail of open.fetch(uids)) if (wanted.delete(mail.uid)) yield mail;
  } catch (error) {
    if (!isRefused(error)) throw error;
    const rest = [...wanted];
    if (rest.length < 2) return;
    yield* fetchWhatCanBe(open, rest.splice(0, rest.length / 2));
    yield* fetchWhatCanBe(open, rest);
  }
}

/** Fetches and parses these mails, and does not touch the store. */
export async function readMails(open: OpenFolder, uids: number[]): Promise<ReadMail[]> {
  const mails: ReadMail[] = [];
  let yieldAt = 0;
  for await (const { uid, flags, time, raw, hasAttachment } of fetchWhatCanBe(open, uids)) {
    const isWhole = raw.length < BEGINNING_BYTES;
    const mail = await digest(raw, { isWhole });
    if (!isWhole) mail.hasAttachment ||= hasAttachment;
    mails.push({ uid, flags, time, mail });
    // Parsing never waits by itself, and requests must get their turn.
    if (performance.now() < yieldAt) continue;
    await nextTurn();
    yieldAt = performance.now() + YIELD_EVERY_MS;
  }
  return mails;
}
