const MARKS = { "utf-8": "efbbbf", "utf-16le": "fffe", "utf-16be": "feff" };

function tryDecoding(bytes: Buffer, charset: string, fatal = false) {
  try {
    return new TextDecoder(charset, { fatal }).decode(bytes);
  } catch {
    return undefined;
  }
}

/** A byte order mark decides, then the declared charset, then UTF-8. What is left is taken for Chinese. */
export function decodeText(bytes: Buffer, declared?: string): string {
  const start = bytes.toString("hex", 0, 3);
  const charset = Object.entries(MARKS).find(([, mark]) => start.startsWith(mark))?.[0] ?? declared;
  // Pages that name the older sets use the signs of the newest, which holds them all.
  const known = charset ? tryDecoding(bytes, /^gb/i.test(charset) ? "gb18030" : charset) : undefined;
  return known ?? tryDecoding(bytes, "utf-8", true) ?? new TextDecoder("gb18030").decode(bytes);
}

/** Many Chinese pages are not in UTF-8, and say so only in their head. */
export function decodePage(bytes: Buffer, contentType: string): string {
  const declarations = `${contentType} ${bytes.toString("latin1", 0, 2048)}`;
  return decodeText(bytes, /charset=["']?([\w-]+)/i.exec(declarations)?.[1]);
}
