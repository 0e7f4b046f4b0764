import { escapeNoteHtml as escapeHtml } from "common/text";
import type { Recipient } from "common/webmail";
import { normalizeEmail } from "./addresses";

function formatAddressHtml(recipient: Recipient | undefined) {
  if (!recipient?.email) return "";
  const [name, address] = [recipient.name?.trim(), escapeHtml(recipient.email)];
  const isNamed = name && normalizeEmail(name) !== normalizeEmail(recipient.email);
  return isNamed ? `${escapeHtml(name)} &lt;${address}&gt;` : address;
}

interface Quoted {
  sender?: Recipient;
  date?: string;
  /** A stranger's HTML, which goes into the quote as it is: the result is for sending, never for showing. */
  body?: string;
}

const QUOTE_STYLE = "margin:0px 0px 0px 0.8ex;border-left:1px solid rgb(204,204,204);padding-left:1ex";

const senderHtml = (sender: Recipient | undefined) => formatAddressHtml(sender) || "Unknown sender";

/** The classes by which mail programs know quoted history, and fold it. */
const quote = (heading: string, content: string) =>
  `<br><div class="gmail_quote"><div dir="ltr" class="gmail_attr">${heading}<br></div>${content}</div>`;

export const buildReplyQuote = ({ sender, date = "", body = "" }: Quoted) =>
  quote(
    `On ${escapeHtml(date)}, ${senderHtml(sender)} wrote:`,
    `<blockquote class="gmail_quote" style="${QUOTE_STYLE}">${body}</blockquote>`,
  );

type Forwarded = Quoted & { subject?: string; to?: Recipient[]; cc?: Recipient[] };

export function buildForwardedQuote({ sender, date = "", subject, to = [], cc = [], body = "" }: Forwarded) {
  const lines = [
    "---------- Forwarded message ---------",
    `From: ${senderHtml(sender)}`,
    `Date: ${escapeHtml(date)}`,
    `Subject: ${escapeHtml(subject || "(no subject)")}`,
    `To: ${to.map(formatAddressHtml).join(", ")}`,
    ...(cc.length > 0 ? [`Cc: ${cc.map(formatAddressHtml).join(", ")}`] : []),
  ];
  return quote(lines.join("<br>"), `<br>${body}`);
}

/** What the writer added, as the body of a document that runs and fetches nothing. */
export function parseWithoutQuotes(html: string) {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const quoted of body.querySelectorAll("div.gmail_quote, blockquote.gmail_quote")) quoted.remove();
  const heading = body.querySelector("#divRplyFwdMsg");
  const first = heading?.previousElementSibling?.matches("hr") ? heading.previousElementSibling : heading;
  while (first?.nextSibling) first.nextSibling.remove();
  first?.remove();
  return body;
}

export const stripQuotedContent = (html: string) => html && parseWithoutQuotes(html).innerHTML.trim();
