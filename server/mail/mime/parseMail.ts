import { randomUUID } from "node:crypto";
import { cutText } from "common/text";
import PostalMime, { type Email } from "postal-mime";
import { decodeStrictly } from "../../core/decodeText";
import { flattenAddresses, formatAddress, isNoReplyAddress, oneLine } from "./addresses";
import { findLargeFiles } from "./findLargeFiles";
import { htmlToText } from "./htmlToText";
import { invitationText } from "./invitationText";
import { repairSource } from "./repairSource";
import { signedContent } from "./signedContent";
import type { FileContent, MailCategory, MailSource, ParsedAttachment, ParsedMail } from "./types";

const SNIPPET_LENGTH = 160;
const SEARCHED_LENGTH = 64_000;
const MOST_REFERENCES = 100;
const HEAD_LIMIT = 64 * 1024;

/**
 * Node reads windows-1252 as ISO 8859-1, unless it decodes a stream, and the parser decodes none. So quotes, dashes and
 * the euro sign arrive as control characters, which no mail means.
 */
const withWesternSigns = (text: string) =>
  text.replace(
    /[\x80-\x9f]+/g,
    (signs) => decodeStrictly(Buffer.from(signs, "latin1"), "windows-1252") ?? "",
  );

const legible = (text = "") => withWesternSigns(text.replaceAll("\0", ""));

/** A file that the parser is spared. */
interface Cut<Content> {
  start: number;
  end: number;
  content: Content;
}

const cutsIn = ({ text, files }: MailSource): Cut<FileContent>[] =>
  files.map(({ followedBy, file }) => {
    const place = text.length - followedBy;
    return { start: place, end: place, content: file };
  });

const largeFilesIn = async (raw: Buffer): Promise<Cut<Buffer>[]> =>
  (await findLargeFiles(raw)).map(({ start, end }) => ({
    start,
    end,
    content: Buffer.from(raw.toString("latin1", start, end), "base64"),
  }));

/** The parser gets a key in place of each file, and the file takes its place again afterwards. */
function withKeys<Content>(raw: Buffer, cuts: Cut<Content>[]) {
  const contents = new Map<string, Content>();
  if (cuts.length === 0) return { raw, contents };
  const pieces: Buffer[] = [];
  let at = 0;
  for (const { start, end, content } of cuts) {
    const key = randomUUID();
    contents.set(key, content);
    pieces.push(raw.subarray(at, start), Buffer.from(btoa(key)));
    at = end;
  }
  return { raw: Buffer.concat([...pieces, raw.subarray(at)]), contents };
}

/** What the parser makes of it; else of its headers alone; else nothing. */
async function readSource(raw: Buffer): Promise<Email> {
  try {
    return await PostalMime.parse(repairSource(raw));
  } catch {
    const head = raw.toString("latin1", 0, HEAD_LIMIT).split(/\r?\n\r?\n/, 1)[0];
    return PostalMime.parse(repairSource(Buffer.from(`${head}\r\n`, "latin1"))).catch(() => ({
      headers: [],
      headerLines: [],
      attachments: [],
    }));
  }
}

function messageIds(header = ""): string[] {
  const text = oneLine(header);
  return text.match(/<[^<>\s]{1,900}>/g) ?? (/^(?=.+@.)[^<>\s]+$/.test(text) ? [`<${text}>`] : []);
}

type Part = Email["attachments"][number];

const idOf = (part: Part) => oneLine(part.contentId).replace(/^<|>$/g, "");
const bytesOf = (part: Part) => Buffer.from(part.content as ArrayBuffer);

/** A page that was saved as a mail names its pictures by their addresses, which `repairSource` makes their ids. */
function withPicturesById(html: string, { attachments }: Email) {
  const ids = new Set(attachments.map(idOf));
  ids.delete("");
  if (ids.size === 0) return html;
  return html.replace(/(\b(?:src|background)\s*=\s*["']?)([^\s"'>]+)/gi, (written, before, address) => {
    const id = address.replaceAll("&amp;", "&");
    return ids.has(id) ? `${before}cid:${encodeURIComponent(id)}` : written;
  });
}

function nameWithout(mimeType: string) {
  if (mimeType === "message/rfc822") return "邮件.eml";
  if (mimeType === "text/calendar") return "日程.ics";
  const [ending = ""] = /(?<=\/)[a-z\d]{3,4}$/.exec(mimeType) ?? [];
  return ["未命名附件", ending].filter(Boolean).join(".");
}

/** An invitation comes twice: as a version of the text, which has no name, and as a file. */
function withoutRepeatedCalendar(parts: Part[]) {
  const textOf = (part: Part) => bytesOf(part).toString().replaceAll("\r", "").trim();
  const offered = new Set(parts.filter(({ filename }) => /\.ics$/i.test(filename ?? "")).map(textOf));
  return parts.filter(
    (part) => part.filename || part.mimeType !== "text/calendar" || !offered.has(textOf(part)),
  );
}

function textOfInvitation({ attachments }: Email) {
  const calendar = attachments.find(({ mimeType }) => mimeType === "text/calendar");
  return calendar ? invitationText(bytesOf(calendar).toString()) : "";
}

const isSealed = ({ mimeType, filename }: Part) =>
  /^application\/((x-)?pkcs7-mime|pgp-encrypted)$/i.test(mimeType) || /^smime\.p7m$/i.test(filename ?? "");

/** Some programs put the whole mail inside its signature. */
async function withSignedContent(mail: Email): Promise<Email> {
  const sealed = mail.text || mail.html ? undefined : mail.attachments.find(isSealed);
  const content = sealed && signedContent(bytesOf(sealed));
  if (!content) return mail;
  const { text, html, attachments } = await readSource(content);
  return { ...mail, text, html, attachments };
}

/** Also for a signed one that is so large that its file is kept apart. */
const SEALED =
  "（这封邮件已加密或整封签名，这里无法显示正文。请下载附件，用支持 S/MIME 或 PGP 的邮件程序打开。）";

/** Newsletters bring a version of their text for programs that run it, and one for watches. */
const isOtherVersion = ({ filename, mimeType }: Part) =>
  !filename && /^text\/(x-amp-html|watch-html)$/i.test(mimeType);

/** Pictures that pages can show. Any other is offered as a file, or else nobody could see it. */
const SHOWN_PICTURE = /^image\/(x-)?(png|p?jpe?g|gif|webp|avif)$/i;

function attachmentsOf<Content>(
  mail: Email,
  html: string,
  contents: Map<string, Content>,
): ParsedAttachment<Content | Buffer>[] {
  const named = new Set(html.match(/(?<=cid:)[^\s"'()<>]+/gi));
  const parts = withoutRepeatedCalendar(mail.attachments).filter((part) => !isOtherVersion(part));
  return parts.map((part) => {
    const contentId = idOf(part) || undefined;
    const mimeType = /^[\w.+-]+\/[\w.+-]+$/.test(part.mimeType) ? part.mimeType : "application/octet-stream";
    const content = bytesOf(part);
    const shown = contentId && [contentId, encodeURIComponent(contentId)].some((id) => named.has(id));
    return {
      filename: oneLine(withWesternSigns(part.filename ?? "")) || nameWithout(mimeType),
      mimeType,
      content: (contents.size > 0 && contents.get(content.toString("latin1", 0, 100))) || content,
      contentId,
      inline: Boolean(shown) && SHOWN_PICTURE.test(mimeType),
    };
  });
}

/** Newsletters pad their first line with characters that nobody sees. */
const tidy = (lines: string) =>
  lines
    .replace(/[\u00ad\u200b\u200c\ufeff]|\u034f/g, "")
    .replace(/[\s\p{Cc}]+/gu, " ")
    .trim();

export function snippetOf(text: string) {
  const beginning = text.slice(0, 4000);
  return cutText(tidy(beginning.replace(/^>.*$/gm, "")) || tidy(beginning), SNIPPET_LENGTH);
}

/**
 * Reads any bytes as a mail and never throws. `whole` is false for the beginning of a longer source: its last
 * attachment is then cut, and later ones are missing.
 */
export async function parseMail(raw: Buffer, options?: { whole?: boolean }): Promise<ParsedMail<Buffer>>;
export async function parseMail(source: Buffer | MailSource): Promise<ParsedMail>;
export async function parseMail(source: Buffer | MailSource, { whole = true } = {}): Promise<ParsedMail> {
  const isRaw = Buffer.isBuffer(source);
  const { raw, contents } = isRaw
    ? withKeys<FileContent>(source, await largeFilesIn(source))
    : withKeys(source.text, cutsIn(source));
  const mail = await withSignedContent(await readSource(raw));
  const header = (key: string) => oneLine(mail.headers.find((line) => line.key === key)?.value) || undefined;
  const mend = (text = "") => (whole ? legible(text) : legible(text).replace(/\ufffd\s*$/, ""));

  const html = withPicturesById(mend(mail.html), mail);
  const written = mend(mail.text).trim() || htmlToText(html);
  const text = written || legible(textOfInvitation(mail)) || (mail.attachments.some(isSealed) ? SEALED : "");
  const subject = oneLine(mail.subject);
  const from = flattenAddresses(mail.from && [mail.from])[0] ?? { name: "", address: "" };
  const [to, cc] = [flattenAddresses(mail.to), flattenAddresses(mail.cc)];
  const attachments = attachmentsOf(mail, html, contents);
  const files = attachments.filter(({ inline }) => !inline);

  const list = {
    id: header("list-id"),
    post: header("list-post"),
    unsubscribe: header("list-unsubscribe"),
    unsubscribePost: header("list-unsubscribe-post"),
  };
  const autoSubmitted = header("auto-submitted");
  const precedence = header("precedence");
  const isBulk = /^(bulk|junk|list)$/i.test(precedence ?? "");
  const isRobot = !/^no\b/i.test(autoSubmitted ?? "no") || isNoReplyAddress(from.address);
  const wantsNoAnswer =
    header("return-path") === "<>" ||
    /auto_reply/i.test(precedence ?? "") ||
    /all|oof|autoreply/i.test(header("x-auto-response-suppress") ?? "") ||
    /^multipart\/report/i.test(header("content-type") ?? "") ||
    Boolean(header("x-autoreply") ?? header("x-autorespond"));
  let category: MailCategory = isRobot ? "CATEGORY_UPDATES" : "CATEGORY_PERSONAL";
  if (list.unsubscribe || isBulk) category = "CATEGORY_PROMOTIONS";
  if (list.post) category = "CATEGORY_FORUMS";

  const references = messageIds(mail.references);
  // The first one names the thread, the last ones the mails just before.
  references.splice(1, references.length - MOST_REFERENCES);
  const searched = [
    subject,
    ...[from, ...to, ...cc].map(formatAddress),
    ...files.map((file) => file.filename),
    text,
  ];
  return {
    subject,
    from,
    to,
    cc,
    bcc: flattenAddresses(mail.bcc),
    replyTo: flattenAddresses(mail.replyTo),
    date: Date.parse(mail.date ?? "") || undefined,
    messageId: messageIds(mail.messageId)[0],
    inReplyTo: messageIds(mail.inReplyTo)[0],
    references,
    list,
    autoSubmitted,
    precedence,
    isAutomatic: category !== "CATEGORY_PERSONAL" || Boolean(list.id) || wantsNoAnswer,
    cameEncrypted: mail.headers.some(
      ({ key, value }) => key === "received" && /\bwith\s+\w*SMTPSA?\b|\bTLS/i.test(value),
    ),
    category,
    html,
    text,
    snippet: snippetOf(text),
    searchText: searched.join("\n").slice(0, SEARCHED_LENGTH).toLowerCase(),
    attachments,
    hasAttachment: files.length > 0,
  };
}
