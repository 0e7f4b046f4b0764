import { randomUUID } from "node:crypto";
import type { Backend } from "../core/backend";
import { createFiles } from "../core/files";
import { joinPieces } from "../core/joinPieces";
import { findLargeFiles } from "./mime/findLargeFiles";
import { piecesOf } from "./mime/piecesOf";
import type { Attachment, MailSource, ParsedMail, PlacedFile, StoredFile } from "./mime/types";
import { AMONG, asList, type Store } from "./store/openStore";

/** A window may still be writing with what no mail holds any more, or not yet. */
const KEPT_UNUSED_MS = 86_400_000;
const SWEPT_EVERY_MS = 600_000;
/** So many bytes are a line in base64. */
const LINE_BYTES = 57;
/** Some programs do not say that it is one. */
const PICTURE_TYPE = /^(image\/|application\/octet-stream$)/;

type Bytes = Buffer | AsyncIterable<Uint8Array>;

async function* encode(bytes: Bytes) {
  let rest: Uint8Array = Buffer.alloc(0);
  for await (const piece of Buffer.isBuffer(bytes) ? piecesOf(bytes) : bytes) {
    const all = Buffer.concat([rest, piece]);
    const whole = all.length - (all.length % LINE_BYTES);
    rest = all.subarray(whole);
    yield Buffer.from(all.toString("base64", 0, whole).replace(/.{76}/g, "$&\r\n"), "latin1");
  }
  yield Buffer.from(Buffer.from(rest).toString("base64"), "latin1");
}

async function* decode(body: AsyncIterable<Buffer>) {
  let rest = "";
  for await (const piece of body) {
    const signs = rest + piece.toString("latin1").replace(/[\r\n]+/g, "");
    const whole = signs.length - (signs.length % 4);
    rest = signs.slice(whole);
    yield Buffer.from(signs.slice(0, whole), "base64");
  }
  yield Buffer.from(rest, "base64");
}

export type MailFiles = ReturnType<typeof createMailFiles>;

/**
 * The large files of mails, and every file that somebody attaches here. They lie on disk as the bodies of their parts, in
 * base64: a mail that holds them is listed, shown, saved and sent on without reading them.
 */
export function createMailFiles(backend: Backend, store: Store) {
  const disk = createFiles(backend);
  let sweptAt = 0;

  function note(owner: number, stored: string, length: number, key: string = randomUUID()): StoredFile {
    const sql = "INSERT INTO files (owner, key, stored, length, used_at) VALUES (?, ?, ?, ?, ?)";
    return { id: store.insert(sql, owner, key, stored, length, store.now()), length };
  }

  /** `key` is a name by which `find` gives it. */
  async function keep(owner: number, bytes: Bytes, key?: string): Promise<StoredFile> {
    let length = 0;
    async function* counted() {
      for await (const piece of Buffer.isBuffer(bytes) ? piecesOf(bytes) : bytes) {
        length += piece.length;
        yield piece;
      }
    }
    const stored = await disk.keep(owner, encode(counted()));
    try {
      return note(owner, stored, length, key);
    } catch (error) {
      // The same file came twice at once.
      await disk.remove(stored);
      throw error;
    }
  }

  function body({ id }: StoredFile) {
    const row = store.get<{ stored: string }>("SELECT stored FROM files WHERE id = ?", id);
    return disk.open(row?.stored ?? "");
  }

  const read = (file: StoredFile) => joinPieces(decode(body(file)));

  const find = (owner: number, key: string) =>
    store.get<StoredFile>("SELECT id, length FROM files WHERE owner = ? AND key = ?", owner, key);

  return {
    keep,
    read,
    /** Its bytes, piece by piece. */
    stream: (file: StoredFile) => decode(body(file)),

    find,
    keyOf: ({ id }: StoredFile) => store.get<{ key: string }>("SELECT key FROM files WHERE id = ?", id)?.key,

    /** Takes the large files out of a raw mail. */
    async takeApart(owner: number, raw: Buffer): Promise<MailSource> {
      const bodies = await findLargeFiles(raw);
      if (bodies.length === 0) return { text: raw, files: [] };
      const files: PlacedFile[] = [];
      const pieces: Buffer[] = [];
      let at = 0;
      let left = raw.length - bodies.reduce((sum, { start, end }) => sum + end - start, 0);
      for (const { start, end, length } of bodies) {
        pieces.push(raw.subarray(at, start));
        left -= start - at;
        at = end;
        const stored = await disk.keep(owner, raw.subarray(start, end));
        files.push({ followedBy: left, file: note(owner, stored, length) });
      }
      return { text: Buffer.concat([...pieces, raw.subarray(at)]), files };
    },

    /** In HTML that is written here, "cid:" names a kept picture by its key. */
    picturesIn: (owner: number, html: string): Attachment[] =>
      [...new Set(html.match(/(?<=\bsrc="cid:)[\w-]+\.(png|jpeg|gif|webp)(?=")/g))].flatMap((key, index) => {
        const content = find(owner, key);
        const ending = key.split(".").at(-1);
        // Many mail programs list it by its name.
        const filename = `image-${index + 1}.${ending}`;
        return content ? [{ filename, mimeType: `image/${ending}`, contentId: key, content }] : [];
      }),

    /** The pictures that the text of a mail shows. */
    pictures: ({ attachments }: Pick<ParsedMail, "attachments">): Promise<Attachment<Buffer>[]> =>
      Promise.all(
        attachments
          .filter(({ contentId, mimeType }) => contentId && PICTURE_TYPE.test(mimeType))
          .map(async ({ content, ...picture }) => ({
            ...picture,
            content: Buffer.isBuffer(content) ? content : await read(content),
          })),
      ),

    /** The raw mail. */
    async join({ text, files }: MailSource): Promise<Buffer> {
      if (files.length === 0) return text;
      async function* pieces() {
        let at = 0;
        for (const { followedBy, file } of files) {
          const place = text.length - followedBy;
          yield text.subarray(at, place);
          yield* body(file);
          at = place;
        }
        yield text.subarray(at);
      }
      return joinPieces(pieces());
    },

    /** So that the files can stand in a mail. A mail inside a mail must not be in base64, so it comes as a buffer. */
    ready: (owner: number, attachments: Attachment[]): Promise<Attachment[]> =>
      Promise.all(
        attachments.map(async (file) => {
          const { content, mimeType } = file;
          const isMail = mimeType === "message/rfc822";
          if (Buffer.isBuffer(content))
            return isMail ? file : { ...file, content: await keep(owner, content) };
          return isMail ? { ...file, content: await read(content) } : file;
        }),
      ),

    /** A whole raw mail, for what has no other place for it. */
    async keepRaw(owner: number, raw: Buffer) {
      return note(owner, await disk.keep(owner, raw), raw.length).id;
    },
    readRaw: (id: number) => joinPieces(body({ id, length: 0 })),

    /** Removes what has been of no use for a day. */
    sweep() {
      const now = store.now();
      if (now - sweptAt < SWEPT_EVERY_MS || !store.exists()) return;
      sweptAt = now;
      const unused = store.all<{ id: number; stored: string }>(
        `SELECT id, stored FROM files WHERE used_at <= ?
          AND id NOT IN (SELECT file FROM source_files)
          AND id NOT IN (SELECT file FROM demo_mails WHERE file IS NOT NULL)`,
        now - KEPT_UNUSED_MS,
      );
      store.run(`DELETE FROM files WHERE id ${AMONG}`, asList(unused.map(({ id }) => id)));
      for (const { stored } of unused) disk.remove(stored).catch(console.error);
    },

    /** After the mails that held them. Gives their names on disk. */
    forget(owner: number): string[] {
      const stored = store.all<{ stored: string }>("SELECT stored FROM files WHERE owner = ?", owner);
      store.run("DELETE FROM files WHERE owner = ?", owner);
      return stored.map((file) => file.stored);
    },
  };
}
