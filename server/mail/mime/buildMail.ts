/*
 * Turns the fields of a mail into its bytes, once the addresses have passed their check. Pictures
 * written into the HTML become parts of their own. A stored file goes through the composer as a
 * random key, which is cut out afterwards, so its content is not read here. The result holds the
 * copy that names the Bcc recipients, the one that does not, and the places of the stored files,
 * which fit both.
 */
import { randomUUID } from "node:crypto";
import { domainToASCII } from "node:url";
import { Refusal } from "../../core/http";
import { isAddress, oneLine } from "./addresses";
import { plainPartOf } from "./plainPartOf";
import type { Address, Attachment, BuiltMail, MailFields, PlacedFile, StoredFile } from "./types";

const DATA_PICTURE = /(\bsrc\s*=\s*["'])data:(image\/(png|jpeg|gif|webp|avif));base64,([\w+/=]+)(?=["'])/gi;

/**
 * Visible ASCII alone, with no angle bracket inside the outer pair, so no blank or line end can
 * get into a header this way.
 */
const isMessageId = (text = "") => /^<[!-;=?-~]{1,900}>$/.test(text);

/** Most mail programs show no "data:" picture. */
function withPictureParts(html: string, domain: string) {
  // Keyed by content, so a picture that stands twice in the HTML becomes one part with one content
  // id.
  const pictures = new Map<string, Attachment>();
  const linked = html.replace(
    DATA_PICTURE,
    (_, lead: string, mimeType: string, ending: string, base64: string) => {
      const picture = pictures.get(base64) ?? {
        filename: `image-${pictures.size + 1}.${ending}`,
        mimeType,
        content: Buffer.from(base64, "base64"),
        contentId: `${randomUUID()}@${domain}`,
      };
      pictures.set(base64, picture);
      return `${lead}cid:${picture.contentId}`;
    },
  );
  return { html: linked, pictures: [...pictures.values()] };
}

function checked({ name, address }: Address): Address {
  if (!isAddress(address)) throw new Refusal(400, `邮箱地址有误：${oneLine(address || name)}`);
  return { name: oneLine(name), address };
}

/** Leaves out the keys that stand in for stored files. */
function withoutKeys(written: Buffer, stored: Map<string, StoredFile>) {
  if (stored.size === 0) return { text: written, files: [] };
  const places = Array.from(stored, ([key, file]) => {
    // The 36 signs of a key make 48 in base64, short of the 76 at which a line is broken, so they
    // stand in one piece.
    const start = written.indexOf(btoa(key));
    return { start, end: start + btoa(key).length, file };
  }).sort((a, b) => a.start - b.start);
  const ends = [...places.map(({ start }) => start), written.length];
  const pieces = ends.map((end, index) => written.subarray(places[index - 1]?.end ?? 0, end));
  const text = Buffer.concat(pieces);
  // Counted from the end, so that a place also holds in the copy whose head is shorter by its Bcc
  // lines. Pieces of 100, 50 and 30 bytes around two files give 80 and 30.
  let followedBy = text.length;
  const files = places.map(({ file }, index): PlacedFile => {
    followedBy -= pieces[index]?.length ?? 0;
    return { followedBy, file };
  });
  return { text, files };
}

/** Refuses what is no address. Only strings and buffers reach the composer: an object could name a file of ours. */
export async function buildMail(fields: MailFields): Promise<BuiltMail> {
  const from = checked(fields.from);
  const [to = [], cc = [], bcc = []] = [fields.to, fields.cc, fields.bcc].map((list) => list?.map(checked));
  // A domain that cannot be converted gives an empty text, hence the fallback.
  const domain = domainToASCII(from.address.split("@")[1] ?? "") || "localhost";
  const messageId =
    fields.messageId && isMessageId(fields.messageId) ? fields.messageId : `<${randomUUID()}@${domain}>`;
  const inReplyTo = [fields.inReplyTo ?? ""].filter(isMessageId);
  const { html, pictures } = withPictureParts(fields.html ?? "", domain);

  const stored = new Map<string, StoredFile>();
  function contentOf({ content }: Attachment) {
    if (Buffer.isBuffer(content)) return Buffer.from(content);
    const key = randomUUID();
    stored.set(key, content);
    return Buffer.from(key);
  }

  const { default: MailComposer } = await import("nodemailer/lib/mail-composer");
  const composed = new MailComposer({
    from,
    to,
    cc,
    bcc,
    subject: oneLine(fields.subject),
    messageId,
    date: fields.date ?? new Date(),
    inReplyTo: inReplyTo[0],
    references: [...new Set([...(fields.references ?? []).filter(isMessageId), ...inReplyTo])],
    headers: { ...fields.headers, ...(fields.autoSubmitted && { "Auto-Submitted": "auto-replied" }) },
    // An empty text would leave the mail without any part to read.
    text: (fields.text ?? plainPartOf(html)) || "\n",
    html: html || undefined,
    attachments: [...pictures, ...(fields.attachments ?? [])].map((file) => ({
      filename: oneLine(file.filename) || "未命名附件",
      contentType: /^(?!multipart)[\w.+-]+\/[\w.+-]+$/i.test(file.mimeType)
        ? file.mimeType
        : "application/octet-stream",
      // Any other encoding would change the line ends of a text file.
      contentTransferEncoding: file.mimeType === "message/rfc822" ? undefined : "base64",
      contentDisposition: file.contentId ? "inline" : "attachment",
      content: contentOf(file),
      cid: file.contentId && oneLine(file.contentId),
    })),
    newline: "\r\n",
    disableFileAccess: true,
    disableUrlAccess: true,
  }).compile();
  // Without this the composer would drop the Bcc header, and the own copy would not name those
  // recipients.
  composed.keepBcc = true;
  const { text: ownCopy, files } = withoutKeys(await composed.build(), stored);

  // The head keeps the line end of its last header, so that a Bcc standing last is found too, with
  // its folded lines. As latin1 each byte is one sign, and the rest comes back unchanged.
  const headEnd = ownCopy.indexOf("\r\n\r\n") + 2;
  const head = ownCopy.toString("latin1", 0, headEnd).replace(/^Bcc:.*\r\n(?:[ \t].*\r\n)*/im, "");
  // Addresses that differ only in case are one recipient, in the spelling that came last.
  const everyone = [...to, ...cc, ...bcc].map(({ address }) => [address.toLowerCase(), address] as const);
  return {
    raw: bcc.length ? Buffer.concat([Buffer.from(head, "latin1"), ownCopy.subarray(headEnd)]) : ownCopy,
    ownCopy,
    files,
    messageId,
    recipients: [...new Map(everyone).values()],
  };
}
