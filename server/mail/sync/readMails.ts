import type { Digest, DigestedMail } from "../mime/digest";
import { digester } from "../mime/digester";
import { fingerprintOf } from "../mime/fingerprint";
import { BEGINNING_BYTES, type FetchedMail, isRefused, type OpenFolder } from "../servers/mail-server";

/** No request is answered during a transaction; one of this size takes a few milliseconds. */
const STORED_AT_ONCE = 16;
/** So many groups are being parsed while the one before them is stored. */
const READ_AHEAD = 2;

export type ReadMail = Omit<FetchedMail, "hasAttachment"> & { mail: DigestedMail };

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

async function read(fetched: FetchedMail[]): Promise<ReadMail[]> {
  const digests = await digester.digestAll(fetched.map(({ raw }) => raw));
  return fetched.map(({ uid, flags, time, raw, hasAttachment }, at) => {
    const mail: DigestedMail = { ...(digests[at] as Digest), fingerprint: fingerprintOf(raw, time) };
    if (raw.length < BEGINNING_BYTES) mail.source = { text: raw, files: [] };
    else mail.hasAttachment ||= hasAttachment;
    return { uid, flags, time, raw, mail };
  });
}

/** Fetches and parses these mails, and gives them in groups for one transaction each. */
export async function* readMails(open: OpenFolder, uids: number[]): AsyncIterable<ReadMail[]> {
  const reading: Promise<ReadMail[]>[] = [];
  const fetched: FetchedMail[] = [];
  function readFetched() {
    const group = read(fetched.splice(0));
    // It fails when its turn comes, if that ever does.
    group.catch(() => {});
    reading.push(group);
  }
  for await (const mail of fetchWhatCanBe(open, uids)) {
    if (fetched.push(mail) === STORED_AT_ONCE) readFetched();
    if (reading.length > READ_AHEAD) yield* reading.splice(0, 1);
  }
  if (fetched.length > 0) readFetched();
  yield* reading;
}
