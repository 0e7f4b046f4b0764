import { escapeHtml } from "common/text";
import { WEB_ADDRESS } from "common/web-address";

const MAIL_ADDRESS = String.raw`[\w.+-]{1,64}@(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}(?![\w-])`;
const ADDRESS = new RegExp(`(${WEB_ADDRESS.source}|${MAIL_ADDRESS})`, "giu");

function asLink(address: string) {
  const target = /^https?:/i.test(address) ? address : `mailto:${address}`;
  return `<a href="${escapeHtml(target)}">${escapeHtml(address)}</a>`;
}

/** Plain text with its lines and blanks as they are, and its addresses as links. */
export function textAsHtml(text: string) {
  const pieces = text.split(ADDRESS).map((piece, at) => (at % 2 ? asLink(piece) : escapeHtml(piece)));
  return `<div style="white-space:pre-wrap">${pieces.join("")}</div>`;
}
