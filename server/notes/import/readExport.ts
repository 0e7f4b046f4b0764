import { createHash } from "node:crypto";
import { posix } from "node:path";
import { FLOMO_ARCHIVE_MEGABYTES } from "common/notes";
import type { Pace } from "../../core/createPace";
import { decodeText } from "../../core/decodeText";
import { plainName } from "../../core/files";
import { Refusal } from "../../core/http";
import { imageFormat, imageType } from "../../core/images";
import { joinPieces } from "../../core/joinPieces";
import { memosOf } from "./memos";
import { type Archive, tooLarge } from "./openArchive";

export interface ExportedFile {
  /** In the archive. */
  path: string;
  /** From its page's folder on, and so the same in the next export. */
  key: string;
  name: string;
  ending: string;
  type: string;
  isImage: boolean;
}

export interface ExportedNote {
  /** The same in every export that holds the note, whatever has become of it here. */
  key: string;
  time: string;
  /** What was typed, then what was said in its recordings. */
  words: string[];
  files: ExportedFile[];
}

const IN_FILE_FOLDER = /(^|\/)file\//;
/** Of all pages together, since their notes are held in memory. */
const MOST_PAGE_MEGABYTES = 50;
/** Pictures and media hardly shrink when packed, so no real one is larger than its archive. */
const MOST_FILE_BYTES = FLOMO_ARCHIVE_MEGABYTES * 2 ** 20;
const ATTACHMENT_ENDINGS =
  /\.(pdf|docx?|xlsx?|pptx?|od[tsp]|rtf|txt|md|csv|epub|heic|mp3|m4a|aac|wav|ogg|opus|flac|amr|mp4|m4v|mov|webm)$/i;

function decoded(address: string) {
  try {
    return decodeURIComponent(address.replace(/[?#].*/, ""));
  } catch {
    return address;
  }
}

async function describeFile(archive: Archive, path: string, key: string): Promise<ExportedFile | undefined> {
  let beginning: Buffer | undefined;
  // Read to its end, so that a damaged archive is refused before anything is stored.
  for await (const piece of archive.read(path)) beginning ??= piece;
  const format = beginning && imageFormat(beginning);
  const ending = format ? `.${format}` : ATTACHMENT_ENDINGS.exec(path)?.[0].toLowerCase();
  if (!ending) return undefined;
  const type = format ? imageType(format) : "application/octet-stream";
  return { path, key, name: plainName(path), ending, type, isImage: format !== undefined };
}

function pagesOf({ sizes }: Archive) {
  const pages = [...sizes].filter(([path]) => /\.html?$/i.test(path) && !IN_FILE_FOLDER.test(path));
  const bytes = pages.reduce((sum, [, size]) => sum + size, 0);
  if (bytes > MOST_PAGE_MEGABYTES * 2 ** 20) throw tooLarge(`笔记正文超过 ${MOST_PAGE_MEGABYTES} MB`);
  return pages.map(([path]) => path);
}

/** The notes of a flomo export with the files that can be taken along. Fetches nothing and stores nothing. */
export async function readExport(archive: Archive, pace: Pace) {
  const notes = new Map<string, ExportedNote>();
  /** Nothing for a file that is named and cannot be taken. */
  const files = new Map<string, ExportedFile | undefined>();
  let total = 0;
  let invalid = 0;

  async function fileAt(folder: string, address: string) {
    const written = posix.join(folder, address.normalize("NFC"));
    const path = archive.sizes.has(written) ? written : posix.join(folder, decoded(address).normalize("NFC"));
    if (!files.has(path)) {
      const key = posix.relative(folder, path);
      const size = archive.sizes.get(path);
      const isReadable = size !== undefined && size <= MOST_FILE_BYTES && key.startsWith("file/");
      files.set(path, isReadable ? await describeFile(archive, path, key) : undefined);
    }
    return files.get(path);
  }

  for (const page of pagesOf(archive)) {
    for (const { time, text, said, addresses } of memosOf(decodeText(await joinPieces(archive.read(page))))) {
      if (pace.isDue()) await pace.giveWay();
      total++;
      const own: ExportedFile[] = [];
      for (const address of time ? addresses : []) {
        const file = await fileAt(posix.dirname(page), address);
        if (file) own.push(file);
      }
      if (!time || (!text && said.length === 0 && own.length === 0)) {
        invalid++;
        continue;
      }
      const key = createHash("sha256").update(`${time}\n${text}`).digest("base64url");
      // Twins within the archive become one note, with the recordings and files of both.
      const twin = notes.get(key);
      const words = new Set([...(twin?.words ?? [text]), ...said].filter(Boolean));
      notes.set(key, { key, time, words: [...words], files: [...new Set([...(twin?.files ?? []), ...own])] });
    }
  }
  if (total === 0) throw new Refusal(400, "压缩包里没有找到 flomo 笔记，请选择从 flomo 导出的 ZIP 压缩包");

  const unnamed = [...archive.sizes.keys()].filter((path) => IN_FILE_FOLDER.test(path) && !files.has(path));
  const taken = [...files.values()].filter((file) => file !== undefined);
  const skippedFiles = files.size - taken.length + unnamed.length;
  return { notes: [...notes.values()], files: taken, total, invalid, skippedFiles };
}
