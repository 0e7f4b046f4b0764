/*
 * Builds the addresses that lead from a book to its official page, the app, its cover and an
 * export file. Links from the book's data are parsed and checked against the host before the
 * reader or the browser gets them.
 */
import { COVER_PATH, isAtOrBelow, isCoverHost, type ReadingBook } from "common/reading";

const WEB_HOST = import.meta.env.VITE_WEREAD_HOST || "weread.qq.com";
const APP_SCHEME = import.meta.env.VITE_WEREAD_SCHEME || "weread";

export const WEREAD_HOME = `https://${WEB_HOST}/`;
export const CONNECT_PATH = "/agent?section=connectors&service=reading";

type Links = Partial<Pick<ReadingBook, "reader_link" | "deep_link" | "external_id" | "content_type">>;

/**
 * A missing address becomes "", which URL refuses, so it ends as undefined like a malformed one.
 */
function parsed(address = "") {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
}

function readingWebUrl(address: string | undefined) {
  const url = parsed(address);
  return url && /^https?:$/.test(url.protocol) && isAtOrBelow(url.hostname, WEB_HOST) ? url.href : undefined;
}

const webLinkOf = (book: Links) => readingWebUrl(book.reader_link) ?? readingWebUrl(book.deep_link);

/** What the desktop shell may show inside the page. */
export function readingReaderUrl(book: Links) {
  const address = webLinkOf(book);
  return address?.startsWith("https:") ? address : undefined;
}

export const readingBrowserLink = (book: Links & { title: string }) =>
  webLinkOf(book) ?? `${WEREAD_HOME}web/search/books?keyword=${encodeURIComponent(book.title)}`;

/**
 * A deep link that has the app's scheme is used as given. Otherwise a link is built from
 * external_id, except for audio, which gets none.
 */
export function readingAppLink(book: Links) {
  const given = book.deep_link?.trim() ?? "";
  if (given.toLowerCase().startsWith(`${APP_SCHEME}:`)) return given;
  if (book.content_type === "audio" || !book.external_id) return undefined;
  return `${APP_SCHEME}://reading?bId=${encodeURIComponent(book.external_id)}`;
}

/** The catalogue's image hosts refuse or watch foreign pages, so the server fetches from them. */
export function coverImageUrl(address: string) {
  const url = parsed(address);
  return url && isCoverHost(url.hostname) ? `${COVER_PATH}?url=${encodeURIComponent(address)}` : address;
}

/**
 * Replaces characters that file names may not hold on common systems: "A/B: C" becomes "A-B-
 * C.md".
 */
export const exportFileName = (title: string) => `${title.replace(/[\\/:*?"<>|]/g, "-")}.md`;
