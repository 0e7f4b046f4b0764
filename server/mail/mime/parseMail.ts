import { cutText } from "common/text";
import PostalMime, { type Email } from "postal-mime";
import { flattenAddresses, formatAddress, isNoReplyAddress, oneLine } from "./addresses";
import { htmlToText } from "./htmlToText";
import { repairSource, type SetAside } from "./repairSource";
import type { MailCategory, ParsedAttachment, ParsedMail } from "./types";

const SNIPPET_LENGTH = 160;
const SEARCHED_LENGTH = 64_000;
const MOST_REFERENCES = 100;
const HEAD_LIMIT = 64 * 1024;

const withoutNul = (text = "") => text.replaceAll("\0", "");

/** What the parser makes of it; else of its headers alone; else nothing. */
async function readSource(raw: Buffer): Promise<Email> {
  try {
    const files: SetAside = new Map();
    const mail = await PostalMime.parse(repairSource(raw, files));
    for (const part of files.size > 0 ? mail.attachments : [])
      part.content =
        files.get(Buffer.from(part.content as ArrayBuffer).toString("latin1", 0, 100)) ?? part.content;
    return mail;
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
  return text.match(/<[^<>\s]{1,900}>/g) ?? (/^[^<>\s]+@[^<>\s]+$/.test(text) ? [`<${text}>`] : []);
}

function attachmentsOf(mail: Email, html: string): ParsedAttachment[] {
  const named = new Set(html.match(/(?<=cid:)[^\s"'()<>]+/gi));
  return mail.attachments.map((part) => {
    const contentId = oneLine(part.contentId).replace(/^<|>$/g, "") || undefined;
    const mimeType = /^[\w.+-]+\/[\w.+-]+$/.test(part.mimeType) ? part.mimeType : "application/octet-stream";
    const shown = contentId && [contentId, encodeURIComponent(contentId)].some((id) => named.has(id));
    return {
      filename: oneLine(part.filename ?? "") || (mimeType === "message/rfc822" ? "邮件.eml" : "未命名附件"),
      mimeType,
      content: Buffer.from(part.content as ArrayBuffer),
      contentId,
      inline: Boolean(shown) && mimeType.startsWith("image/"),
    };
  });
}

/** Newsletters pad their first line with characters that nobody sees. */
const tidy = (lines: string) =>
  lines
    .replace(/[\u00ad\u200b\u200c\ufeff]|\u034f/g, "")
    .replace(/[\s\p{Cc}]+/gu, " ")
    .trim();

function snippetOf(text: string) {
  const beginning = text.slice(0, 4000);
  return cutText(tidy(beginning.replace(/^>.*$/gm, "")) || tidy(beginning), SNIPPET_LENGTH);
}

/**
 * Reads any bytes as a mail and never throws. `whole` is false for the beginning of a longer source: its last
 * attachment is then cut, and later ones are missing.
 */
export async function parseMail(raw: Buffer, { whole = true } = {}): Promise<ParsedMail> {
  const mail = await readSource(raw);
  const header = (key: string) => oneLine(mail.headers.find((line) => line.key === key)?.value) || undefined;
  const mend = (text = "") => (whole ? withoutNul(text) : withoutNul(text).replace(/\ufffd\s*$/, ""));

  const html = mend(mail.html);
  const text = mend(mail.text).trim() || htmlToText(html);
  const subject = oneLine(mail.subject);
  const from = flattenAddresses(mail.from && [mail.from])[0] ?? { name: "", address: "" };
  const [to, cc] = [flattenAddresses(mail.to), flattenAddresses(mail.cc)];
  const attachments = attachmentsOf(mail, html);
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
    category,
    html,
    text,
    snippet: snippetOf(text),
    searchText: searched.join("\n").slice(0, SEARCHED_LENGTH).toLowerCase(),
    attachments,
    hasAttachment: files.length > 0,
  };
}
