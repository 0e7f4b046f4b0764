import { Refusal } from "../core/http";
import { perBackend } from "../core/jobs";
import type { StoredFile } from "../mail";
import type { Caller } from "./caller";

const MOST_MEGABYTES = 45;

/** Those on their way, by owner and key. */
const arriving = perBackend(() => new Map<string, Promise<StoredFile>>());

const nameOf = ({ owner }: Caller, key: string) => `${owner} ${key}`;

/** Waits for a file that is on its way: a page that closes names it in its last save. */
export async function findUpload(caller: Caller, key: string): Promise<StoredFile | undefined> {
  await arriving(caller.backend)
    .get(nameOf(caller, key))
    ?.catch(() => {});
  return caller.mail.files.find(caller.owner, key);
}

/** A second time it does nothing. Files that no draft has taken go after a day. */
export async function takeUpload(
  caller: Caller,
  key: string,
  body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
  size: number,
) {
  if (size > MOST_MEGABYTES * 2 ** 20) throw new Refusal(413, `附件不能超过 ${MOST_MEGABYTES} MB`);
  if (await findUpload(caller, key)) {
    // Else the page would see a broken network.
    for await (const _ of body);
    return;
  }
  async function* whole() {
    let received = 0;
    for await (const piece of body) {
      received += piece.length;
      if (received > size) break;
      yield piece;
    }
    if (received !== size) throw new Refusal(400, "附件没有完整传到服务器，请重试");
  }
  const name = nameOf(caller, key);
  const taking = caller.mail.files.keep(caller.owner, whole(), key);
  arriving(caller.backend).set(name, taking);
  try {
    await taking;
  } finally {
    arriving(caller.backend).delete(name);
  }
}
