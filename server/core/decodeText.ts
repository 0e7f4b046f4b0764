const MARKS = { "utf-8": "efbbbf", "utf-16le": "fffe", "utf-16be": "feff" };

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

const countOf = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

/** No longer Chinese text is without these, and both scripts write them alike. */
const COMMON = /[的一是不人有我在中大，。、]/g;
/** In bytes. Enough to tell, and counted at once. */
const SAMPLE_LENGTH = 50_000;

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

/** A byte order mark decides, then the declared charset, then UTF-8. What is left has to tell by itself. */
export function decodeText(bytes: Buffer, declared?: string): string {
  const start = bytes.toString("hex", 0, 3);
  const charset = Object.entries(MARKS).find(([, mark]) => start.startsWith(mark))?.[0] ?? declared;
  // Pages that name the older sets use the signs of the newest, which holds them all.
  const known = charset ? tryDecoding(bytes, /^gb/i.test(charset) ? "gb18030" : charset) : undefined;
  return known ?? tryDecoding(bytes, "utf-8", true) ?? decode(bytes, guessCharset(bytes));
}

/** Many Chinese pages are not in UTF-8, and say so only in their head. */
export function decodePage(bytes: Buffer, contentType: string): string {
  const declarations = `${contentType} ${bytes.toString("latin1", 0, 2048)}`;
  return decodeText(bytes, /charset=["']?([\w-]+)/i.exec(declarations)?.[1]);
}
