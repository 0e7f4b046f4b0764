import { hash } from "node:crypto";
import { BEGINNING_BYTES } from "../servers/mail-server";
import { htmlToText } from "./htmlToText";
import { parseMail, snippetOf } from "./parseMail";
import type { Attachment, BuiltMail, MailSource, ParsedMail } from "./types";

/** A raw mail, ready to be stored. */
export interface Digest extends Omit<ParsedMail, "html" | "text" | "attachments"> {
  fingerprint: string;
  /** Absent while only its beginning has been fetched. */
  source?: MailSource;
}

/** Of a mail without an id: all that a scanner sends is called "Scan" and has no text. */
export const fingerprintOf = (raw: Buffer, arrived: number) =>
  `${arrived.toString(36)}-${hash("sha256", raw.subarray(0, BEGINNING_BYTES), "base64url").slice(0, 22)}`;

/** A plain part names the address of each link behind its text, which its HTML does not show. */
const withoutAddresses = (snippet: string, html: string) =>
  (/<(https?|mailto):/i.test(snippet) && snippetOf(htmlToText(html))) || snippet;

/** Reads the beginning alone, also of a whole mail, so that its fingerprint is the same on whichever way it comes. */
export async function digest(raw: Buffer): Promise<Digest> {
  const { html, text, attachments, ...parsed } = await parseMail(raw.subarray(0, BEGINNING_BYTES), {
    whole: raw.length < BEGINNING_BYTES,
  });
  const { messageId, date, from, subject, snippet } = parsed;
  const mark = hash("sha256", JSON.stringify([messageId, date, from.address, subject, snippet]), "base64url");
  // With the date in front, mails that are stored together stand together in the index.
  const fingerprint = `${(date ?? 0).toString(36)}-${mark.slice(0, 22)}`;
  return Object.assign(parsed, { fingerprint, snippet: withoutAddresses(snippet, html) });
}

/** Of a mail that was built here. Its files come after its text, so their absence changes nothing. */
export async function digestOwn(
  { ownCopy, files }: BuiltMail,
  attachments: Attachment[] = [],
): Promise<Digest> {
  const mail = await digest(ownCopy);
  // The others are pictures in the text.
  const hasAttachment = attachments.some(({ contentId }) => !contentId);
  return Object.assign(mail, { source: { text: ownCopy, files }, hasAttachment });
}
