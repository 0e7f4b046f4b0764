/*
 * Turns the bytes of a collected file into a Reading. The ending of the name picks a reader, and
 * what that reader gives passes through usable, which evens out line ends and turns away texts
 * that are blank or too long. Both give up by throwing Unreadable, which readFile makes into an
 * empty text with the message as its warning, while other errors go on to the caller.
 */
import { extname } from "node:path";
import { KNOWLEDGE_LIMITS } from "common/knowledge";
import { decodeText } from "../../core/decodeText";
import { readApart } from "./readApart";
import { type Reader, type Reading, Unreadable } from "./reading";

const tooLong = () => new Unreadable("正文超过 200 万字，请拆分后再收集");

const readPlain: Reader = (bytes) => {
  // No sign takes more bytes than that, and decoding holds up the server.
  if (bytes.length > KNOWLEDGE_LIMITS.text * 4) throw tooLong();
  const text = decodeText(bytes);
  // Splitting gives one piece more than there are replacement characters. In a text of 1000
  // characters, 20 of them pass with a warning and 21 throw.
  const garbled = text.split("\ufffd").length - 1;
  if (text.includes("\0") || garbled > text.length / 50) {
    throw new Unreadable("文件已损坏，或不是 UTF-8、GBK 编码的文本，无法读取");
  }
  return { text, warning: garbled ? `有 ${garbled} 个字符无法识别，请核对正文` : undefined };
};

const readPicture: Reader = () => {
  throw new Unreadable("图片中的文字不会自动识别，请手动补充正文");
};

type ReaderFor = (bytes: Buffer, user: number) => ReturnType<Reader>;

const READERS = new Map<string, ReaderFor>([
  [".pdf", (bytes, user) => readApart(user, "pdf", bytes)],
  [".docx", (bytes, user) => readApart(user, "docx", bytes)],
  ...[".md", ".txt", ".csv"].map((ending) => [ending, readPlain] as const),
  ...[".png", ".jpg", ".jpeg", ".webp"].map((ending) => [ending, readPicture] as const),
]);

const readerOf = (name: string) => READERS.get(extname(name).toLowerCase());

export const isAccepted = (name: string) => readerOf(name) !== undefined;

/** A text is kept whole or not at all. */
export function usable(reading: Reading): Reading {
  // Comes before the length check, so a Windows line break counts as one character.
  const text = reading.text.replace(/\r\n?/g, "\n");
  if (text.length > KNOWLEDGE_LIMITS.text) throw tooLong();
  if (!text.trim()) throw new Unreadable("其中没有可读取的文字，请手动补充正文");
  return { ...reading, text };
}

/** Without a text, the warning says why. */
export async function readFile(user: number, name: string, bytes: Buffer): Promise<Reading> {
  try {
    // An ending that the map lacks is read as plain text, so a caller who wants such names turned
    // away has to ask isAccepted first. Without the await, a rejected read would miss the catch.
    return usable(await (readerOf(name) ?? readPlain)(bytes, user));
  } catch (error) {
    if (!(error instanceof Unreadable)) throw error;
    return { text: "", warning: error.message };
  }
}
