/*
 * Finds where the large base64 files stand in a raw mail without parsing the whole of it. readPart
 * judges a part by its head and passes it either to readParts, which cuts it at its boundary lines
 * and hands the pieces back to readPart, or to readBody, which checks the body byte by byte. What
 * readBody accepts goes into one shared list, in the order of the mail; a part in doubt is left
 * out.
 */
import { createPace } from "../../core/createPace";
import { boundaryOf, CONTENT_TYPE, isInline, TRANSFER_ENCODING } from "./part-heads";

const LARGE_FILE = 256 * 1024;
const LONGEST_HEAD = 64 * 1024;
const DEEPEST_PART = 20;
/**
 * readBody asks the pace once for this many bytes, not for each.
 */
const LOOKED_AT_ONCE = 256 * 1024;

/** The body of a part in clean base64: where it stands in its mail, and how many bytes it stands for. */
export interface FileBody {
  start: number;
  end: number;
  length: number;
}

/** Of a calendar the parser must read the text. */
const isFile = (head: string, type: string) =>
  /^(image|audio|video|application)\/(?!ics)/i.test(type) ||
  (/^text\/(?!calendar)/i.test(type) && !isInline(head));

const [OTHER, SIGN, LINE_END] = [0, 1, 2];
const KINDS = new Uint8Array(256).fill(OTHER);
for (const sign of Buffer.from("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
  KINDS[sign] = SIGN;
// The padding sign stays OTHER, so a body with padding in its middle is refused.
for (const sign of Buffer.from("\r\n")) KINDS[sign] = LINE_END;

const [NEW_LINE, PADDING] = Buffer.from("\n=");

/**
 * The large files of a raw mail, by its boundary lines alone. The parser goes through them line by line, and would hold
 * every request up for a second with one photograph.
 */
export async function findLargeFiles(raw: Buffer): Promise<FileBody[]> {
  const found: FileBody[] = [];
  const pace = createPace();

  async function readBody(start: number, partEnd: number) {
    let end = partEnd;
    while (end > start && KINDS[raw[end - 1] ?? 0] === LINE_END) end--;
    let signsEnd = end;
    while (signsEnd > end - 2 && raw[signsEnd - 1] === PADDING) signsEnd--;
    let signs = 0;
    for (let at = start; at < signsEnd; ) {
      if (pace.isDue()) await pace.giveWay();
      for (const stop = Math.min(at + LOOKED_AT_ONCE, signsEnd); at < stop; at++) {
        const kind = KINDS[raw[at] as number];
        if (kind === OTHER) return;
        if (kind === SIGN) signs++;
      }
    }
    // Four signs stand for three bytes: "YQ==" has two signs before its padding, and 6 / 4 is
    // rounded down to one byte.
    found.push({ start, end, length: Math.floor((signs * 3) / 4) });
  }

  async function readParts(start: number, end: number, boundary: string, depth: number) {
    const line = Buffer.from(`--${boundary}`, "latin1");
    let opened: number | undefined;
    for (let at = raw.indexOf(line, start); at >= 0 && at < end; at = raw.indexOf(line, at + line.length)) {
      const lineEnd = at + line.length;
      const [rest, closes] =
        /^(--)?[ \t]*(?:\r?\n|$)/.exec(raw.toString("latin1", lineEnd, lineEnd + 100)) ?? [];
      // A longer boundary that begins with this one gives no match for the rest, and one in the
      // middle of a line has no line end before it.
      if (rest === undefined || raw[at - 1] !== NEW_LINE) continue;
      if (opened !== undefined) await readPart(opened, at, depth);
      opened = closes ? undefined : lineEnd + rest.length;
    }
    if (opened !== undefined) await readPart(opened, end, depth);
  }

  async function readPart(start: number, end: number, depth: number) {
    if (end - start < LARGE_FILE || depth > DEEPEST_PART) return;
    const beginning = raw.toString("latin1", start, Math.min(end, start + LONGEST_HEAD));
    // A part without headers begins with its blank line, hence the start of the text counts too.
    const gap = /(?<=^|\n)\r?\n/.exec(beginning);
    if (!gap) return;
    const head = beginning.slice(0, gap.index);
    const bodyStart = start + gap.index + gap[0].length;
    const type = CONTENT_TYPE.exec(head)?.[1]?.trim() ?? "";
    const boundary = /^multipart\//i.test(type) && boundaryOf(type);
    if (boundary) await readParts(bodyStart, end, boundary, depth + 1);
    else if (isFile(head, type) && /^\s*base64\s*$/i.test(TRANSFER_ENCODING.exec(head)?.[1] ?? ""))
      await readBody(bodyStart, end);
  }

  await readPart(0, raw.length, 0);
  return found;
}
