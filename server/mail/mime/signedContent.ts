const SIGNED_DATA = Buffer.from("2a864886f70d010702", "hex");
const ENDLESS = 0x80;
const IN_PIECES = 0x24;
/** Each takes far more memory than its bytes. A mail of 60 MB has 60,000 when it is signed in pieces of 1 kB. */
const MOST_ELEMENTS = 200_000;

interface Element {
  tag: number;
  content: Buffer;
  /** Of an endless one, whose end only they tell. */
  parts?: Element[];
  /** Where the one after it begins. */
  next: number;
}

/** The mail that stands inside its own S/MIME signature, as some programs send it. Encrypted ones have none. */
export function signedContent(bytes: Buffer): Buffer | undefined {
  let count = 0;
  function elementAt(bytes: Buffer, at: number): Element {
    if (++count > MOST_ELEMENTS) throw new RangeError("Too many elements");
    const tag = bytes.readUInt8(at);
    const length = bytes.readUInt8(at + 1);
    let start = at + 2;
    if (length === ENDLESS) {
      const parts: Element[] = [];
      let next = start;
      while (bytes.readUInt16BE(next) !== 0) {
        const part = elementAt(bytes, next);
        parts.push(part);
        next = part.next;
      }
      return { tag, content: bytes.subarray(start, next), parts, next: next + 2 };
    }
    let size = length;
    if (length > ENDLESS) {
      size = bytes.readUIntBE(start, length - ENDLESS);
      start += length - ENDLESS;
    }
    return { tag, content: bytes.subarray(start, start + size), next: start + size };
  }
  function partsOf({ content, parts: known }: Element) {
    if (known) return known;
    const parts: Element[] = [];
    for (let at = 0; at < content.length; at = parts.at(-1)?.next ?? 0) parts.push(elementAt(content, at));
    return parts;
  }
  const partAt = (element: Element, ...path: number[]) =>
    path.reduce((within, index) => partsOf(within)[index] as Element, element);
  try {
    const whole = elementAt(bytes, 0);
    if (!partAt(whole, 0).content.equals(SIGNED_DATA)) return undefined;
    const text = partAt(whole, 1, 0, 2, 1, 0);
    return text.tag === IN_PIECES ? Buffer.concat(partsOf(text).map(({ content }) => content)) : text.content;
  } catch {
    return undefined;
  }
}
