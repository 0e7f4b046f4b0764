import { BEGINNING_BYTES } from "../servers/mail-server";
import { fingerprintOf } from "./fingerprint";
import { htmlToText } from "./htmlToText";
import { parseMail, snippetOf } from "./parseMail";
import type { Attachment, BuiltMail, MailSource, ParsedMail } from "./types";

/** What lists and searches need of a mail. */
export type Digest = Omit<ParsedMail, "html" | "text" | "attachments">;

/** A mail that is ready to be stored. */
export interface DigestedMail extends Digest {
  fingerprint: string;
  /** Absent while only its beginning has been fetched. */
  source?: MailSource;
}

/** A plain part names the address of each link behind its text, which its HTML does not show. */
const withoutAddresses = (snippet: string, html: string) =>
  (/<(https?|mailto):/i.test(snippet) && snippetOf(htmlToText(html))) || snippet;

/** Reads the beginning alone, also of a whole mail, so that it is the same on whichever way it comes. */
export async function digest(raw: Buffer): Promise<Digest> {
  const { html, text, attachments, ...parsed } = await parseMail(raw.subarray(0, BEGINNING_BYTES), {
    whole: raw.length < BEGINNING_BYTES,
  });
  return Object.assign(parsed, { snippet: withoutAddresses(parsed.snippet, html) });
}

/** Of a mail that was built here. Its files come after its text, so their absence changes nothing. */
export async function digestOwn(
  { ownCopy, files }: BuiltMail,
  attachments: Attachment[] = [],
): Promise<DigestedMail> {
  const mail = await digest(ownCopy);
  // The others are pictures in the text.
  const hasAttachment = attachments.some(({ contentId }) => !contentId);
  const fingerprint = fingerprintOf(ownCopy, 0);
  return Object.assign(mail, { fingerprint, source: { text: ownCopy, files }, hasAttachment });
}
