/*
 * Builds a whole HTML page, as a string, out of one or more mails. Each message becomes a section
 * of header, body and attachment list, with rules between the sections. Subjects, tags, people,
 * dates and file names are escaped on their way in, while bodies go in as markup and must have
 * been sanitized by the caller. Nothing here touches the DOM, so the result can be checked as
 * plain text.
 */
import { escapeHtml } from "common/text";
import type { MailMessage, Recipient } from "common/webmail";
import { formatFullDate } from "../../../core/text/dates";
import { stripAngleQuotes } from "../../../core/text/names";
import { formatMegabytes } from "../../../core/text/sizes";

/**
 * Mail bodies bring inline styles of their own. Hence the !important on cells, which lets text
 * wrap that a mail forbids to, and "contain: paint", which keeps a body from drawing over the
 * header or the files.
 */
const STYLE = `
  @page { size: A4; margin: 0.5in }
  body { margin: 0; padding: 20px; background: #fff; color: #333; font: 12px/1.5 Arial, sans-serif }
  header { break-after: avoid; break-inside: avoid }
  header h1 { margin: 0 0 12px; font-size: 18px }
  header p, .files p { margin: 0 0 3px }
  header b { display: inline-block; min-width: 60px }
  header .labels { margin-bottom: 8px }
  .labels span { margin-right: 4px; padding: 2px 6px; border-radius: 3px; background: #f0f0f0; font-size: 10px }
  hr { margin: 16px 0; border: 0; height: 1px; background: #ddd; break-after: avoid }
  .mail { contain: paint; line-height: 1.6; overflow-wrap: anywhere }
  .mail img { max-width: 100%; height: auto }
  .mail table { width: 100%; border-collapse: collapse }
  .mail :is(td, th) { padding: 6px; font-size: 11px; white-space: normal !important }
  .mail pre { white-space: pre-wrap }
  .mail a { color: #0066cc; text-decoration: underline }
  .files { margin-top: 20px; font-size: 11px; break-inside: avoid }
  .files h2 { margin: 0 0 8px; font-size: 14px }
  .files small { color: #666 }
  @media print {
    body { padding: 15px; font-size: 11px; print-color-adjust: exact }
    * { border: 0 !important; box-shadow: none !important }
    .mail a { color: #000 }
  }`;

const NO_BODY = "<p><em>No email content available</em></p>";

interface PrintedMessage {
  message: MailMessage;
  /** Cleaned: it is written as markup. */
  body: string;
}

/**
 * Gives plain text, not markup: the angle brackets around an address are real ones, so the result
 * has to be escaped before it is written. The outer trim removes the blank that is left when
 * either the name or the address is empty.
 */
const people = (recipients: Recipient[]) =>
  recipients
    .map(({ name, email }) => `${stripAngleQuotes(name).trim()} ${email && `<${email}>`}`.trim())
    .join(", ");

function headerOf({ subject, tags, sender, to, cc, bcc, receivedOn }: MailMessage, hasTitle: boolean) {
  // The order of the keys is the order on paper. A row with an empty value, such as CC without
  // recipients, is left out below.
  const rows = {
    From: people([sender]),
    To: people(to),
    CC: people(cc),
    BCC: people(bcc),
    Date: formatFullDate(receivedOn),
  };
  return `<header>
    ${hasTitle ? `<h1>${escapeHtml(subject || "No Subject")}</h1>` : ""}
    <p class="labels">${tags.map(({ name }) => `<span>${escapeHtml(name)}</span>`).join(" ")}</p>
    ${Object.entries(rows)
      .map(([label, value]) => value && `<p><b>${label}:</b> ${escapeHtml(value)}</p>`)
      .join("")}
  </header>`;
}

function filesOf({ attachments }: MailMessage) {
  if (attachments.length === 0) return "";
  const lines = attachments.map(({ filename, size }) => {
    // An empty size text leaves out the dash as well.
    const megabytes = formatMegabytes(size);
    return `<p>${escapeHtml(filename)}${megabytes && `<small> - ${megabytes}</small>`}</p>`;
  });
  return `<div class="files"><h2>Attachments (${attachments.length})</h2>${lines.join("")}</div>`;
}

export function printDocument(title: string, printed: PrintedMessage[]) {
  const sections = printed.map(
    ({ message, body }, index) =>
      `<section>${headerOf(message, index === 0)}<hr><div class="mail">${body || NO_BODY}</div>${filesOf(message)}</section>`,
  );
  // Unescaped, a subject containing "</title>" would end the element and go on as markup.
  const head = `<meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${STYLE}</style>`;
  return `<!DOCTYPE html><html><head>${head}</head><body>${sections.join("<hr>")}</body></html>`;
}
