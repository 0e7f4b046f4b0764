import { isUtf8 } from "node:buffer";
import { crc32 } from "node:zlib";
import yauzl, { type Entry } from "yauzl";
import type { Pace } from "../../core/createPace";
import { decodeText } from "../../core/decodeText";
import { Refusal } from "../../core/http";

const MOST_ENTRIES = 20_000;
const MOST_UNPACKED_MEGABYTES = 500;
/** Folders, and what a Mac or Windows puts into every archive that it packs. */
const NO_CONTENT = /\/$|(^|\/)(__MACOSX\/|\.DS_Store$|Thumbs\.db$)/;

const damaged = () => new Refusal(400, "压缩包已损坏或不是 ZIP 格式，请重新从 flomo 导出");
export const tooLarge = (reason: string) =>
  new Refusal(413, `${reason}，请在 flomo 中按标签或搜索条件分批导出`);

const refusalFor = (error: unknown) => (error instanceof Refusal ? error : damaged());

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
  /** In pieces, since a film in one would hold up the server. Damage shows at the end at the latest. */
  read(path: string): AsyncGenerator<Buffer>;
}

/** Judges the whole archive by its directory, before anything is unpacked. */
export async function openArchive(bytes: Buffer, pace: Pace): Promise<Archive> {
  try {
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
      async *read(path) {
        const entry = entries.get(path) as Entry;
        let sum = 0;
        try {
          // The stream breaks off when it gives more than the directory said.
          for await (const piece of await zip.openReadStreamPromise(entry)) {
            sum = crc32(piece, sum);
            yield piece;
          }
        } catch (error) {
          throw refusalFor(error);
        }
        if (sum !== entry.crc32) throw damaged();
      },
    };
  } catch (error) {
    throw refusalFor(error);
  }
}
