import { randomBytes } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Context } from "hono";
import type { Backend } from "./backend";
import { notFound, Refusal, readBytes } from "./http";
import { readForm } from "./readForm";
import { UPLOAD_POLICY } from "./safety-headers";

const MEGABYTE = 2 ** 20;
/** A browser would run these as part of our own pages. */
const ACTIVE_TYPES = /html|xml|svg|script/i;

export interface Upload {
  /** As the user's device names it; Chinese names included. */
  name: string;
  type: string;
  bytes: Buffer<ArrayBuffer>;
}

/** The one file of a multipart form. */
export const readUpload = async (context: Context, field: string, megabytes: number): Promise<Upload> =>
  (await readUploadForm(context, field, megabytes)).upload;

/** As `readUpload`, with the texts of the form's other fields. */
export async function readUploadForm(context: Context, field: string, megabytes: number) {
  const tooLarge = new Refusal(413, `文件不能超过 ${megabytes} MB`);
  const limit = megabytes * MEGABYTE;
  // Names and boundaries take some room of their own.
  const body = await readBytes(context, limit + MEGABYTE, tooLarge);
  const form = await readForm(body, context.req.header("Content-Type")).catch(() => undefined);
  const file = form?.files.get(field);
  if (!form || !file) throw new Refusal(400, "请选择要上传的文件");
  if (file.bytes.length > limit) throw tooLarge;
  const upload: Upload = { ...file, name: plainName(file.name) };
  return { upload, texts: form.texts };
}

/** Without folders and control characters; long names keep their ending. */
export function plainName(name: string): string {
  const last = (name.normalize("NFC").split(/[/\\]/).at(-1) ?? "").replace(/\p{Cc}/gu, "").trim();
  const characters = [...last];
  if (characters.length <= 200) return last || "文件";
  return `${characters.slice(0, 180).join("")}…${characters.slice(-12).join("")}`;
}

interface SentFile {
  /** What `keep` gave for it. */
  stored: string;
  name: string;
  type: string;
}

/**
 * Answers with a stranger's file: images and the like for showing in a page, everything else as a download. `tag` names
 * this content alone. Nothing is read where the browser has it already.
 */
export async function answerFile(
  context: Context,
  { tag, name, type }: { tag: string; name: string; type: string },
  use: "show" | "download",
  read: () => Promise<{ body: Buffer<ArrayBuffer> | ReadableStream; length: number }>,
) {
  const safe = !ACTIVE_TYPES.test(type);
  const disposition = use === "show" && safe ? "inline" : "attachment";
  const encodedName = encodeURIComponent(name.toWellFormed()).replace(
    /['()*]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16)}`,
  );
  // Asked for again each time, so that it is gone from a shared browser with the sign-in.
  const quotedTag = `"${tag}"`;
  // The headers of a 304 replace the kept ones, so it needs the policy too.
  const always = {
    "Cache-Control": "private, no-cache",
    ETag: quotedTag,
    "Content-Security-Policy": UPLOAD_POLICY,
  };
  if (context.req.header("If-None-Match") === quotedTag) return context.body(null, 304, always);
  const { body, length } = await read();
  return context.body(body, 200, {
    ...always,
    "Content-Type": safe ? type : "application/octet-stream",
    "Content-Length": String(length),
    "Content-Disposition": `${disposition}; filename*=UTF-8''${encodedName}`,
    "X-Content-Type-Options": "nosniff",
  });
}

/** What users upload, beside the records. Names on disk are our own and never the user's. */
export function createFiles({ data, folder }: Backend) {
  const uploads = join(folder, "uploads");
  /** Nothing for a file that is gone. */
  const read = (stored: string) => readFile(join(uploads, stored)).catch(() => undefined);
  /** For a large one. Nothing is opened before the first piece is asked for. */
  async function* open(stored: string): AsyncIterable<Buffer> {
    yield* createReadStream(join(uploads, stored));
  }
  const remove = (stored: string) => rm(join(uploads, stored), { force: true });
  return {
    read,
    open,
    /** On disk for good when this resolves: insert the record that names it after that. */
    async keep(owner: number, bytes: Buffer | AsyncIterable<Buffer>, ending = ""): Promise<string> {
      const stored = randomBytes(16).toString("hex") + ending;
      await mkdir(uploads, { recursive: true, mode: 0o700 });
      try {
        await writeFile(join(uploads, stored), bytes, { flag: "wx", mode: 0o600, flush: true });
        // The account may have been deleted while its file was on the way.
        data.expectOwner(owner);
      } catch (error) {
        await remove(stored);
        throw error;
      }
      return stored;
    },
    remove,
    /** See `answerFile`. */
    async send(context: Context, { stored, name, type }: SentFile, use: "show" | "download") {
      const bytes = await read(stored);
      if (!bytes) throw notFound("文件不存在或已被删除");
      return answerFile(context, { tag: stored, name, type }, use, async () => ({
        body: bytes,
        length: bytes.length,
      }));
    },
  };
}
