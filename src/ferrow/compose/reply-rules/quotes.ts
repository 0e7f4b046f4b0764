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

/** As the body of a document that runs and fetches nothing. */
const parse = (html: string) => new DOMParser().parseFromString(html, "text/html").body;

const QUOTE = "div.gmail_quote, blockquote.gmail_quote";

/** Takes out what mail programs put below an answer, and gives it without the heading that they write above. */
function cutQuotes(body: HTMLElement) {
  const quoted = body.ownerDocument.createElement("div");
  const heading = [...body.querySelectorAll("#divRplyFwdMsg")].find((element) => !element.closest(QUOTE));
  while (heading?.nextSibling) quoted.append(heading.nextSibling);
  if (heading?.previousElementSibling?.matches("hr")) heading.previousElementSibling.remove();
  heading?.remove();

  for (const quote of body.querySelectorAll(QUOTE)) {
    // One inside another has gone with it.
    if (!body.contains(quote)) continue;
    quote.querySelector(":scope > .gmail_attr")?.remove();
    quoted.append(quote);
  }
  return quoted;
}

/** What the writer added. */
export function parseWithoutQuotes(html: string) {
  const body = parse(html);
  cutQuotes(body);
  return body;
}

function lettersOf(element: HTMLElement) {
  for (const unseen of element.querySelectorAll("style, script")) unseen.remove();
  return element.textContent.replace(/[\s\u200b-\u200d\ufeff]+/g, "");
}

/** A draft without the mail that it answers, which is sent below it. Whole where somebody has written into the quote. */
export function stripQuotedContent(html: string, answered: string) {
  const body = parse(html);
  const quoted = lettersOf(cutQuotes(body));
  return lettersOf(parse(answered)).includes(quoted) ? body.innerHTML.trim() : html;
}
