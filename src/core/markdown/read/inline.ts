import { escapeNoteHtml } from "common/text";
import { PLAIN_STARS, STARRED, TIMES } from "common/typed-markup";
import { displayImageUrl, safeNoteUrl, uploadPathOf } from "../addresses";
import { hideSign, showSigns } from "../escapes";

export const isTimesSign = (before: string, next: string) => new RegExp(TIMES).test(`${before}*${next}`);
/** One of two stars is no single one: "*注：价格**含税**". */
const PAIRED = String.raw`(?:(?<!\*)\*\*(?!\*)|(?<=(?<!\*)\*)\*(?!\*))`;
const STAR = String.raw`(?!${TIMES}|${PAIRED})\*`;

/** The order of the alternatives is the order in which the kinds are tried at each position. */
export const INLINE_TOKEN = new RegExp(
  [
    String.raw`!\[(?<alt>[^\]]*)\]\((?<image>[^)]+)\)`,
    String.raw`\[(?<label>[^\]]+)\]\((?<link>[^)]+)\)`,
    PLAIN_STARS,
    String.raw`\*\*\*(?<boldItalic>${STARRED})\*\*\*`,
    String.raw`\*\*(?<bold>${STARRED})\*\*`,
    "~~(?<struck>[^~]+)~~",
    "`(?<code>[^`]+)`",
    `${STAR}(?<italic>${STARRED})${STAR}`,
  ].join("|"),
  "gu",
);

/** In code a backslash is text. */
const ESCAPED = /`[^`]+`|\\([\\*~`[\]])/g;

function imageHtml(alt: string, url: string): string | undefined {
  const address = safeNoteUrl(url, true);
  if (!address) return undefined;
  const uploadPath = uploadPathOf(address);
  const stored = uploadPath ? ` data-note-image-url="${escapeNoteHtml(uploadPath)}"` : "";
  const source = escapeNoteHtml(displayImageUrl(address));
  return `<img src="${source}"${stored} alt="${escapeNoteHtml(alt)}" class="cloud-rich-image">`;
}

function linkHtml(label: string, url: string): string | undefined {
  const name = /^📎\s*(.+)$/su.exec(label)?.[1];
  const id = /^attachment:(\d+)$/.exec(url)?.[1];
  if (name && id) {
    const text = escapeNoteHtml(name);
    return `<span contenteditable="false" data-note-attachment-id="${id}" data-note-attachment-name="${text}" data-note-attachment-mime="" class="cloud-note-attachment">📎 ${text}</span>`;
  }
  const address = safeNoteUrl(url);
  if (!address) return undefined;
  return `<a href="${escapeNoteHtml(address)}" target="_blank" rel="noreferrer">${readSigns(label)}</a>`;
}

/** The HTML of a text in which every sign counts. What looks like no markup, or like refused markup, stays text. */
function readSigns(text: string): string {
  let html = "";
  let position = 0;
  for (const match of text.matchAll(INLINE_TOKEN)) {
    const { alt, image, label, link, boldItalic, bold, struck, code, italic } = match.groups ?? {};
    html += escapeNoteHtml(text.slice(position, match.index));
    position = match.index + match[0].length;

    if (image) html += imageHtml(alt ?? "", image) ?? escapeNoteHtml(match[0]);
    else if (label && link) html += linkHtml(label, link) ?? escapeNoteHtml(match[0]);
    else if (boldItalic) html += `<strong><em>${readSigns(boldItalic)}</em></strong>`;
    else if (bold) html += `<strong>${readSigns(bold)}</strong>`;
    else if (struck) html += `<s>${readSigns(struck)}</s>`;
    else if (code) html += `<code>${escapeNoteHtml(code)}</code>`;
    else if (italic) html += `<em>${readSigns(italic)}</em>`;
    else html += escapeNoteHtml(match[0]);
  }
  return html + escapeNoteHtml(text.slice(position));
}

/** What a line says whose text has hidden signs. */
export const readHidden = (text: string) => showSigns(readSigns(text));

const hideEscapes = (text: string) =>
  text.replace(ESCAPED, (found, sign?: string) => (sign ? hideSign(sign) : found));

/** Earlier editors wrote hidden digits so: "138\*\*\*\*5678". A single pair belongs to a path: "C:\*\*.log". */
const ESCAPED_PAIRS = /(?:\\\*){2}.*\*/;

/**
 * Hides the signs whose meaning a backslash takes. Where the line says the same without its backslashes, as in
 * "C:\*.txt" or "\\server", these are text.
 */
export function hideEscaped(text: string): string {
  const hidden = hideEscapes(text);
  if (hidden === text || ESCAPED_PAIRS.test(text)) return hidden;
  // Signs that are hidden by now count like the others: an edited line is read again without them.
  const whole = hideEscapes(showSigns(text));
  return readHidden(whole) === readInline(showSigns(whole)) ? text : hidden;
}

/** The HTML of one line's text. */
export const readInline = (text: string) => readHidden(hideEscaped(text));
