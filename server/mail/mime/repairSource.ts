import { decodeWords } from "postal-mime";
import { DOUBLE_BYTES, decodeStrictly, isSimplifiedChinese, wideCharset } from "../../core/decodeText";
import { htmlToText } from "./htmlToText";
import {
  boundaryOf,
  CONTENT_ID,
  CONTENT_LOCATION,
  CONTENT_TYPE,
  DISPOSITION,
  isInline,
  TRANSFER_ENCODING,
} from "./part-heads";

// Sources are handled as latin1 text here: one character for each byte.

const DEEPEST_PART = 20;
/** As much of a text as tells its charset. */
const JUDGED_BYTES = 128 * 1024;
const GB_LABEL = /(=\?|charset\s*=\s*["']?|\*=["']?)(?:x-gbk|gbk|gb_?2312(?:-80)?|cp936)(?![\w-])/gi;
/** Labels by which only mail programs call a charset. */
const CODE_PAGE = /(=\?|charset\s*=\s*["']?|\*=["']?)(?:cp|ms|x-windows-)(932|949|950)(?![\w-])/gi;
const CODE_PAGES: Record<string, string> = { 932: "shift_jis", 949: "euc-kr", 950: "big5" };
/** As scripts write it that send a mail now and then. */
const BARE_TYPE = /^(content-type:\s*)(text|plain|html)(?=\s*(?:;|$))/im;
const CHARSET = /;\s*charset\s*=\s*["']?([\w-]*)["']?/i;
/** With all of a name such as "ANSI_X3.4-1968", of which a rest would spoil the type. */
const WHOLE_CHARSET = /;\s*charset\s*=[^;]*/i;

/** Without the soft line ends, and each "=" with its two digits as the byte that they name. */
const unquoted = (text: string) =>
  Buffer.from(
    text
      .replace(/=\r?\n/g, "")
      .replace(/(?:=[\da-f]{2})+/gi, (codes) =>
        Buffer.from(codes.replaceAll("=", ""), "hex").toString("latin1"),
      ),
    "latin1",
  );

/** Programs that know none write "unknown-8bit" or words of their own, and many call any text ASCII. */
const isCharset = (label: string) =>
  !/^(us-)?ascii$/i.test(label) && decodeStrictly(Buffer.alloc(0), label) !== undefined;

const WORD = /=\?[^?\s]+\?([bq])\?([^?]*)\?=/gi;
/** Encoded words of one charset, with nothing but blanks between them. */
const NEIGHBOURS = /=\?([\w.:+-]+)(?:\*[\w-]*)?\?[bq]\?[^?]*\?=(?:\s+=\?\1(?:\*[\w-]*)?\?[bq]\?[^?]*\?=)*/gi;

/** What the parser leaves of words that it cannot read. */
const UNREAD = /[\x80-\x9f\ufffd]/;

/** Programs cut a text into words between any two of its bytes, and leave bytes as they are that need a code. */
const mendWords = (head: string) =>
  head.replace(NEIGHBOURS, (words, label: string) => {
    const pieces = Array.from(words.matchAll(WORD), ([, kind, code = ""]) =>
      /b/i.test(kind ?? "") ? Buffer.from(code, "base64") : unquoted(code.replaceAll("_", " ")),
    );
    const bytes = Buffer.concat(pieces);
    const charset = isCharset(label) ? label : "windows-1252";
    const isRight = !isMislabelled(bytes, charset);
    if (isRight && !/[\x80-\xff]/.test(words) && !UNREAD.test(decodeWords(words))) return words;
    const own = (isRight ? decodeStrictly(bytes, charset) : undefined) ?? decodeStrictly(bytes, "utf-8");
    const text = own ?? decodeStrictly(bytes, "gb18030");
    return text === undefined ? words : `=?utf-8?B?${Buffer.from(text).toString("base64")}?=`;
  });

/** Letters that nobody writes any more. 通知 in GB18030 happens to be valid UTF-8, and would read as such. */
const OBSOLETE = /[\u0363-\u0373]/;

function rawHeadersAsUtf8(head: string, charset: string | undefined) {
  return head.replace(/[^\r\n]+/g, (line) => {
    if (!/[\x80-\xff]/.test(line)) return line;
    // The blank ends the line's last character, so that half of one counts as a fault.
    const bytes = Buffer.from(`${line} `, "latin1");
    const asUtf8 = decodeStrictly(bytes, "utf-8");
    if (asUtf8 !== undefined && !OBSOLETE.test(asUtf8)) return line;
    const own = charset && !isMislabelled(bytes, charset) ? decodeStrictly(bytes, charset) : undefined;
    const text = own ?? decodeStrictly(bytes, "gb18030");
    return text ? Buffer.from(text.slice(0, -1)).toString("latin1") : line;
  });
}

function bodyBytes(head: string, body: string) {
  const encoding = TRANSFER_ENCODING.exec(head)?.[1] ?? "";
  if (/base64/i.test(encoding)) return Buffer.from(body, "base64");
  if (!/quoted-printable/i.test(encoding)) return Buffer.from(body, "latin1");
  return unquoted(body);
}

const withoutAscii = (text: string) => text.replace(/[\0-\x7f]+/g, "");

/** A few broken characters, as programs leave where they cut a text, make it no other charset. */
function isUtf8(bytes: Buffer) {
  const text = decodeStrictly(bytes, "utf-8");
  // One accent at the very end could be half a character.
  if (text !== undefined) return text.length === bytes.length || /[^\0-\x7f]/.test(text);
  const characters = withoutAscii(bytes.toString("utf8", 0, JUDGED_BYTES));
  return characters.replaceAll("\ufffd", "").length >= characters.length / 2;
}

/** Chinese characters are mostly two high bytes. The accents and quotes of a Western text stand alone, or in a word. */
function isChinese(bytes: Buffer) {
  if (isSimplifiedChinese(bytes)) return true;
  if (decodeStrictly(bytes, "gb18030") === undefined) return false;
  const text = bytes.toString("latin1", 0, JUDGED_BYTES);
  const western = withoutAscii(text.replace(DOUBLE_BYTES, ""));
  return western.length < withoutAscii(text).length / 4;
}

const WESTERN = /^(?:iso-?8859-1|latin-?1|windows-1252|cp-?1252)$/i;

/** Only what the bytes cannot be, or can hardly happen to be, speaks against a label. */
function isMislabelled(bytes: Buffer, charset: string) {
  const wide = wideCharset(bytes);
  if (wide) return wide !== charset.toLowerCase();
  if (/^utf-?8$/i.test(charset)) return !isUtf8(bytes);
  const asUtf8 = decodeStrictly(bytes, "utf-8");
  // Text of another charset hardly ever happens to be valid UTF-8, least of all with Chinese in it.
  if (/^gb18030$/i.test(charset))
    return (
      asUtf8 !== undefined && (/\p{Script=Han}/u.test(asUtf8) || decodeStrictly(bytes, charset) === undefined)
    );
  if (!WESTERN.test(charset)) return false;
  return asUtf8 === undefined ? isSimplifiedChinese(bytes) : /[^\0-\x7f]/.test(asUtf8);
}

function guessCharset(bytes: Buffer, isHtml: boolean) {
  const wide = wideCharset(bytes);
  if (wide) return wide;
  if (isUtf8(bytes)) return "utf-8";
  const named =
    isHtml && /<meta[^>]+charset\s*=\s*["']?([\w-]+)/i.exec(bytes.toString("latin1", 0, 1024))?.[1];
  if (named && !/gb|utf/i.test(named) && !isMislabelled(bytes, named)) return named;
  return isChinese(bytes) ? "gb18030" : "windows-1252";
}

function withContentType(head: string, type: string) {
  const line = `Content-Type: ${type.trim()}`;
  if (CONTENT_TYPE.test(head)) return head.replace(CONTENT_TYPE, () => line);
  return head ? `${line}\r\n${head}` : `${line}\r\n`;
}

/** The boundary that a body really has: a line before the headers of a part. */
const boundaryIn = (body: string) => /^--([^\s"\\]{1,200})[ \t]*\r?\n(?=content-[a-z-]+:)/im.exec(body)?.[1];

/** Undefined when the body has no line of that boundary. */
function repairParts(body: string, boundary: string, repair: (part: string) => string) {
  const line = new RegExp(`^(--${boundary.replace(/[^\w]/g, "\\$&")}(?:--)?[ \\t]*(?:\\r?\\n|$))`, "m");
  const pieces = body.split(line);
  if (pieces.length === 1) return undefined;
  const opensPart = (at: number) => pieces[at]?.trim() === `--${boundary}`;
  return pieces.map((piece, at) => (at % 2 === 0 && opensPart(at - 1) ? repair(piece) : piece)).join("");
}

interface Text {
  html: boolean;
  bytes: Buffer;
}

/** Of one mail, in their order. */
interface Texts {
  shown: Text[];
  /** Those with a name. They are files, but for the one at the place `own`. */
  named: Text[];
  own?: number;
}

/** What stands around a part. */
interface Outer {
  charset?: string;
  /** Of the multipart. */
  type?: string;
  texts: Texts;
}

/**
 * The parser would pour a text or HTML file that did not come as an "attachment" into the body, where nobody can save it.
 * The versions of one text, side by side in an "alternative", are the body, whatever names they have.
 */
function withFileAttached(head: string, body: string, { type: outerType = "", texts }: Outer) {
  if (!/^multipart\/(?!alternative)/i.test(outerType)) return head;
  const type = CONTENT_TYPE.exec(head)?.[1]?.trim() ?? "";
  const disposition = DISPOSITION.exec(head)?.[1]?.trim() ?? "";
  const isNamed = /;\s*(file)?name(\*\d?\*?)?\s*=\s*"?[^\s";]/i.test(`${type};${disposition}`);
  const isPoured = /^text\/(plain|html)/i.test(type) && isInline(head);
  if (!isNamed || !isPoured) return head;
  // Some programs name the text itself.
  if (!disposition && texts.shown.length === 0) return head;
  const count = texts.named.push({ html: /^text\/html/i.test(type), bytes: bodyBytes(head, body) });
  if (count - 1 === texts.own) return head;
  const line = `Content-Disposition: attachment${disposition.slice("inline".length)}`;
  return DISPOSITION.test(head) ? head.replace(DISPOSITION, () => line) : `${line}\r\n${head}`;
}

/** Beside a name in any script stands one in Latin letters for old programs, which the parser would prefer. */
function withFullName(head: string) {
  const disposition = DISPOSITION.exec(head)?.[1] ?? "";
  if (!/;\s*filename\*[\d*]*\s*=\s*"?[^\s";]/i.test(disposition)) return head;
  const full = disposition.replace(/;\s*filename\s*=\s*("(?:[^"\\]|\\.)*"|[^;\s]*)/i, "");
  return head.replace(DISPOSITION, () => `Content-Disposition:${full}`);
}

/** A picture that the HTML names by its address gets that as its id. */
function withContentId(head: string) {
  const location = CONTENT_LOCATION.exec(head)?.[1]?.replace(/\s+/g, "");
  return location && !CONTENT_ID.test(head) ? `Content-ID: <${location}>\r\n${head}` : head;
}

/** Mailing lists write their lines below a text in base64, and decoded with it they could spoil all of it. */
function withNoteEncoded(head: string, body: string) {
  if (!isInline(head) || !/base64/i.test(TRANSFER_ENCODING.exec(head)?.[1] ?? "")) return body;
  const foreign = body.search(/[^A-Za-z\d+/=\s]/);
  const [text] = /^\s*\S[\s\S]*?\n\r?\n|^[\s\S]*=\r?\n/.exec(body.slice(0, Math.max(0, foreign))) ?? [];
  if (!text?.trim()) return body;
  const note = Buffer.from(`\r\n${body.slice(text.length)}`, "latin1");
  return Buffer.concat([Buffer.from(text, "base64"), note]).toString("base64");
}

const isPlainBase64 = (head: string, body: string) =>
  /^\s*base64\s*$/i.test(TRANSFER_ENCODING.exec(head)?.[1] ?? "") &&
  !/[^A-Za-z\d+/\r\n]/.test(body.trimEnd().replace(/==?$/, ""));

/**
 * The parser takes 100 kB of scratch memory for every part in base64, which in a first fill keeps the collector
 * busy. So it gets ordinary text decoded, unless a line of that could pass for a boundary.
 */
function withTextDecoded(head: string, blank: string, body: string, charset: string) {
  const isOrdinary = /^(utf-8|gb18030)$/i.test(charset) && isInline(head) && isPlainBase64(head, body);
  const text = isOrdinary && Buffer.from(body, "base64").toString("latin1");
  if (!text || /^--/m.test(text)) return head + blank + body;
  return `${head.replace(TRANSFER_ENCODING, "Content-Transfer-Encoding: 8bit")}${blank}${text}\r\n`;
}

function showsSomething({ html, bytes }: Text) {
  const text = bytes.toString();
  return Boolean(html ? /<img\b/i.test(text) || htmlToText(text) : text.trim());
}

/** A mail, or one inside it. Where it shows no other text, the first of those with a name is what it says. */
function repairMail(mail: string, depth: number, charset?: string) {
  const texts: Texts = { shown: [], named: [] };
  const repaired = repairEntity(mail, depth, { charset, texts });
  if (texts.named.length === 0 || texts.shown.some(showsSomething)) return repaired;
  const own = Math.max(0, texts.named.findIndex(showsSomething));
  return repairEntity(mail, depth, { charset, texts: { shown: [], named: [], own } });
}

function repairEntity(entity: string, depth: number, outer: Outer): string {
  const gap = /(?<=^|\n)\r?\n/.exec(entity);
  const blank = gap?.[0] ?? "";
  let body = gap ? entity.slice(gap.index + blank.length) : "";
  const written = entity
    .slice(0, gap?.index)
    .replace(GB_LABEL, "$1gb18030")
    .replace(CODE_PAGE, (_, before: string, page: string) => before + CODE_PAGES[page])
    .replace(
      BARE_TYPE,
      (_, before: string, kind: string) => `${before}text/${/html/i.test(kind) ? "html" : "plain"}`,
    );
  const named = CHARSET.exec(CONTENT_TYPE.exec(written)?.[1] ?? "")?.[1];
  const charset = named && isCharset(named) ? named : undefined;
  const inherited = charset ?? outer.charset;
  const head = withFullName(withFileAttached(rawHeadersAsUtf8(mendWords(written), inherited), body, outer));
  if (!body || depth > DEEPEST_PART) return head + blank + body;

  let type = CONTENT_TYPE.exec(head)?.[1]?.trim() || "text/plain";
  if (/^message\/rfc822/i.test(type) && isInline(head)) {
    // Its headers are shown as a text.
    outer.texts.shown.push({ html: false, bytes: Buffer.from(type) });
    return head + blank + repairMail(body, depth + 1, inherited);
  }
  if (/^multipart\//i.test(type)) {
    const partsBy = (boundary = "") =>
      boundary &&
      repairParts(body, boundary, (part) =>
        repairEntity(part, depth + 1, { charset: inherited, type, texts: outer.texts }),
      );
    const parts = partsBy(boundaryOf(type));
    if (parts) return head + blank + parts;
    const actual = boundaryIn(body);
    if (actual) {
      const kind = /^[\w/.+-]+/.exec(type)?.[0];
      return withContentType(head, `${kind}; boundary="${actual}"`) + blank + partsBy(actual);
    }
    // Without its boundaries the parser would show nothing of it.
    type = "text/plain";
  } else if (!/^(text\/(plain|html|calendar)|application\/ics)/i.test(type))
    return withContentId(head) + blank + body;

  body = withNoteEncoded(head, body);
  const bytes = bodyBytes(head, body);
  if (/^text\/(plain|html)/i.test(type) && isInline(head))
    outer.texts.shown.push({ html: /^text\/html/i.test(type), bytes });
  if (charset && !isMislabelled(bytes, charset)) return withTextDecoded(head, blank, body, charset);
  const guessed = guessCharset(bytes, /^text\/html/i.test(type));
  return (
    withContentType(head, `${type.replace(WHOLE_CHARSET, "").replace(/;\s*$/, "")}; charset=${guessed}`) +
    blank +
    body
  );
}

/**
 * Puts right what Chinese mail programs commonly get wrong: GB18030 labelled as one of its subsets, headers in raw
 * bytes, text without a charset. The bytes of attachments stay as they are.
 */
export const repairSource = (raw: Buffer) => Buffer.from(repairMail(raw.toString("latin1"), 0), "latin1");
