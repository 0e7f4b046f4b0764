import { escapeHtml } from "common/text";
import { WEB_ADDRESS } from "common/web-address";

const MAIL_ADDRESS = String.raw`[\w.+-]{1,64}@(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}(?![\w-])`;
const ADDRESS = new RegExp(`(${WEB_ADDRESS.source}|${MAIL_ADDRESS})`, "giu");

/** A log may name one in every line. So many links take the reader seconds to draw, and the sanitiser gives them up. */
const MOST_LINKS = 5000;

function asLink(address: string) {
  const target = /^https?:/i.test(address) ? address : `mailto:${address}`;
  return `<a href="${escapeHtml(target)}">${escapeHtml(address)}</a>`;
}

/** Each address stands behind the text before it. */
function splitAtAddresses(text: string) {
  try {
    return text.split(ADDRESS);
  } catch {
    // An address of millions of signs is too long for the pattern.
    return [text];
  }
}

/** Plain text with its lines and blanks as they are, and its addresses as links. */
export function textAsHtml(text: string) {
  const pieces = splitAtAddresses(text);
  const hasLinks = pieces.length < 2 * MOST_LINKS;
  const html = pieces.map((piece, at) => (hasLinks && at % 2 ? asLink(piece) : escapeHtml(piece)));
  return `<div style="white-space:pre-wrap">${html.join("")}</div>`;
}
