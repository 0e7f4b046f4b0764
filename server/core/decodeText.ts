function decode(bytes: Buffer, charset: string, fatal = false) {
  const decoder = new TextDecoder(charset, { fatal });
  // Node reads this one as ISO 8859-1, without quotes and dashes, unless it decodes a stream.
  return decoder.decode(bytes, { stream: decoder.encoding === "windows-1252" });
}

function tryDecoding(bytes: Buffer, charset: string, fatal = false) {
  try {
    return decode(bytes, charset, fatal);
  } catch {
    return undefined;
  }
}

/** Undefined where the bytes are not of that charset. A character that is cut off at the end does no harm. */
export function decodeStrictly(bytes: Buffer, charset: string) {
  try {
    return new TextDecoder(charset, { fatal: true }).decode(bytes, { stream: true });
  } catch {
    return undefined;
  }
}

const countOf = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

/** No longer Chinese text is without these, and both scripts write them alike. */
const COMMON = /[的一是不人有我在中大，。、]/g;
/** In bytes. Enough to tell, and counted at once. */
const SAMPLE_LENGTH = 50_000;

/** No text has these: where they turn up, it was read wrongly. */
const NO_SIGN = /(?![\t-\r\x85])\p{Cc}|[\p{Cn}\p{Co}]/u;

/** Accents stand alone or within a word, the two bytes of a Chinese character side by side. */
export const DOUBLE_BYTES = /[\x80-\xff]{4,}|(?<![a-z])[\x80-\xff]{2,}(?![a-z])/gi;
/** The signs of GB 2312 and its 3,755 common characters. */
const COMMON_IN_GB = /^[\xa1-\xa3\xb0-\xd7][\xa1-\xfe]$/;

/** In GB 2312 or what holds it, whatever the text is called: no Western text consists of such pairs. */
export function isSimplifiedChinese(bytes: Buffer) {
  const raw = bytes.toString("latin1", 0, SAMPLE_LENGTH);
  const pairs = raw.match(DOUBLE_BYTES)?.flatMap((run) => run.match(/../gs) ?? []) ?? [];
  const common = pairs.filter((pair) => COMMON_IN_GB.test(pair));
  // A row of one sign is an ornament.
  return new Set(common).size > 1 && common.length * 4 > countOf(raw, /[\x80-\xff]/g);
}

/**
 * UTF-16 by its byte order mark, or by its zero bytes: each plain letter, blank and line end has one, and no other text
 * has any. A few in what else reads well are damage, and those at the end ended the text in a program's memory.
 */
export function wideCharset(bytes: Buffer): "utf-16le" | "utf-16be" | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return "utf-16le";
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return "utf-16be";
  if (!bytes.includes(0)) return undefined;
  const sample = bytes.subarray(0, SAMPLE_LENGTH);
  const raw = sample.toString("latin1");
  if (!/\0[^\0]/.test(raw)) return undefined;
  const zeros = countOf(raw, /\0/g);
  const readsWell =
    countOf(raw, /[a-z ]/gi) * 3 > raw.length * 2 || decodeStrictly(sample, "utf-8") !== undefined;
  if (zeros * 3 < raw.length && readsWell) return undefined;
  return (["utf-16le", "utf-16be"] as const).find((charset) => {
    const text = decodeStrictly(sample, charset) ?? "";
    return countOf(text, /[\t-~]/g) * 2 > zeros && !NO_SIGN.test(text);
  });
}

/** What a text is written in that is no flawless UTF-8. */
function guessCharset(bytes: Buffer): string {
  const start = bytes.findIndex((byte) => byte > 0x7f);
  const sample = bytes.subarray(start, start + SAMPLE_LENGTH);
  const read = (charset: string) => decode(sample, charset);
  const text = read("utf-8");
  // A damaged sign, or one that the file's end has cut, says nothing about all the others.
  if (countOf(text, /\ufffd/g) * 10 <= countOf(text, /[\x80-\ufffc]/g)) return "utf-8";
  const [simplified, traditional] = [countOf(read("gb18030"), COMMON), countOf(read("big5"), COMMON)];
  if (traditional > simplified) return "big5";
  // Chinese sets have these bytes in pairs, the western one among plain letters.
  const raw = sample.toString("latin1");
  const alone = countOf(raw, /(?<![\x80-\xff])[\x80-\xff](?![\x80-\xff])/g);
  return simplified === 0 && alone * 3 > countOf(raw, /[\x80-\xff]+/g) * 2 ? "windows-1252" : "gb18030";
}

/** What only one charset has decides, then the declared one, then UTF-8. What is left has to tell by itself. */
export function decodeText(bytes: Buffer, declared?: string): string {
  const isMarked = bytes.toString("hex", 0, 3) === "efbbbf";
  const charset = isMarked ? "utf-8" : (wideCharset(bytes) ?? declared);
  // Pages that name the older sets use the signs of the newest, which holds them all.
  const known = charset ? tryDecoding(bytes, /^gb/i.test(charset) ? "gb18030" : charset) : undefined;
  return known ?? tryDecoding(bytes, "utf-8", true) ?? decode(bytes, guessCharset(bytes));
}

/** Many Chinese pages are not in UTF-8, and say so only in their head. */
export function decodePage(bytes: Buffer, contentType: string): string {
  const declarations = `${contentType} ${bytes.toString("latin1", 0, 2048)}`;
  return decodeText(bytes, /charset=["']?([\w-]+)/i.exec(declarations)?.[1]);
}
