import { isUtf8 } from "node:buffer";
import { buffer } from "node:stream/consumers";
import { crc32 } from "node:zlib";
import yauzl, { type Entry } from "yauzl";
import { decodeText } from "../../core/decodeText";
import { Refusal } from "../../core/http";
import type { Pace } from "./createPace";

const MOST_ENTRIES = 20_000;
const MOST_UNPACKED_MEGABYTES = 500;
/** Folders, and what a Mac or Windows puts into every archive that it packs. */
const NO_CONTENT = /\/$|(^|\/)(__MACOSX\/|\.DS_Store$|Thumbs\.db$)/;

const damaged = () => new Refusal(400, "压缩包已损坏或不是 ZIP 格式，请重新从 flomo 导出");
export const tooLarge = (reason: string) =>
  new Refusal(413, `${reason}，请在 flomo 中按标签或搜索条件分批导出`);

async function unlessDamaged<Result>(work: () => Promise<Result>) {
  try {
    return await work();
  } catch (error) {
    throw error instanceof Refusal ? error : damaged();
  }
}

const NAME_IS_UTF8 = 0x800;

/**
 * Few programs say in which charset their names are: a Mac writes UTF-8, a Chinese Windows GBK. One short name cannot
 * tell, since "图片" in GBK is also valid UTF-8, of other letters.
 */
function createPathReader(entries: Entry[]) {
  const isMarked = (entry: Entry) => (entry.generalPurposeBitFlag & NAME_IS_UTF8) !== 0;
  const names = Buffer.concat(entries.flatMap((entry) => (isMarked(entry) ? [] : [entry.fileNameRaw])));
  const guessed = isUtf8(names) && /\p{Script=Han}/u.test(names.toString()) ? "utf-8" : "gbk";
  return (entry: Entry) =>
    decodeText(entry.fileNameRaw, isMarked(entry) ? "utf-8" : guessed)
      .replaceAll("\\", "/")
      .normalize("NFC");
}

export interface Archive {
  /** The unpacked size of each file, by its path. */
  sizes: Map<string, number>;
  read(path: string): Promise<Buffer>;
}

/** Judges the whole archive by its directory, before anything is unpacked. */
export const openArchive = (bytes: Buffer, pace: Pace): Promise<Archive> =>
  unlessDamaged(async () => {
    const zip = await yauzl.fromBufferPromise(bytes, { decodeStrings: false });
    if (zip.entryCount > MOST_ENTRIES) throw tooLarge(`压缩包内的文件超过 ${MOST_ENTRIES} 个`);
    const listed: Entry[] = [];
    for await (const entry of zip.eachEntry()) listed.push(entry);
    const pathOf = createPathReader(listed);
    const entries = new Map<string, Entry>();
    let unpacked = 0;
    for (const entry of listed) {
      const path = pathOf(entry);
      if (yauzl.validateFileName(path)) throw new Refusal(400, "压缩包含有指向包外的路径，无法导入");
      if (entry.isEncrypted()) throw new Refusal(400, "压缩包设有密码，请直接选择 flomo 导出的压缩包");
      unpacked += entry.uncompressedSize;
      if (unpacked > MOST_UNPACKED_MEGABYTES * 2 ** 20)
        throw tooLarge(`压缩包解压后超过 ${MOST_UNPACKED_MEGABYTES} MB`);
      if (!NO_CONTENT.test(path)) entries.set(path, entry);
      if (pace.isDue()) await pace.giveWay();
    }

    return {
      sizes: new Map([...entries].map(([path, { uncompressedSize }]) => [path, uncompressedSize])),
      read: (path) =>
        unlessDamaged(async () => {
          const entry = entries.get(path) as Entry;
          // The stream breaks off when it gives more than the directory said.
          const content = await buffer(await zip.openReadStreamPromise(entry));
          if (crc32(content) !== entry.crc32) throw damaged();
          return content;
        }),
    };
  });
