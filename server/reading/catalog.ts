/*
 * Looks up books in a public catalogue and fetches cover pictures for them. Both ways out have a
 * time limit and turn failures into a Refusal with a message for the user: 502 when the other side
 * fails, 400 when a cover address is not acceptable. An answer is used only after its shape, or
 * for a picture its bytes, has been checked.
 */
import { type CatalogBook, isCoverHost } from "common/reading";
import { z } from "zod";
import { Refusal } from "../core/http";
import { imageFormat } from "../core/images";
import { bytesWithin, fetchPublic, fetchTrusted, followPublic } from "../core/outbound";

const WAIT_MS = 12_000;
const COVER_MEGABYTES = 2;

/**
 * The defaults fill in missing fields only. A null title or a missing key fails the whole answer,
 * not just that book.
 */
const searchAnswer = z.object({
  docs: z.array(
    z.object({
      key: z.string(),
      title: z.string().default(""),
      author_name: z.array(z.string()).default([]),
      cover_i: z.number().nullish(),
      publisher: z.array(z.string()).default([]),
      first_publish_year: z.number().nullish(),
    }),
  ),
});

/** Asks Open Library's public search, or what BOOK_CATALOG_URL names in its place. */
export async function searchCatalog(query: string): Promise<CatalogBook[]> {
  try {
    const fields = "key,title,author_name,cover_i,publisher,first_publish_year";
    // An empty setting falls back to the public address too. The next line replaces any query that
    // the configured address has.
    const address = new URL(process.env.BOOK_CATALOG_URL || "https://openlibrary.org/search.json");
    address.search = String(new URLSearchParams({ q: query, limit: "10", fields }));
    const response = await fetchTrusted(address, { signal: AbortSignal.timeout(WAIT_MS) });
    return searchAnswer.parse(await response.json()).docs.map((book) => ({
      id: book.key,
      title: book.title,
      author: book.author_name.slice(0, 3).join("、"),
      cover: book.cover_i ? `https://covers.openlibrary.org/b/id/${book.cover_i}-M.jpg` : "",
      publisher: book.publisher[0] ?? "",
      published_date: String(book.first_publish_year ?? ""),
    }));
  } catch {
    // A timeout, broken JSON and an unexpected shape all end here, since the user can do the same
    // about each: fill in the form by hand.
    throw new Refusal(502, "书籍资料服务暂时无法访问，可以继续手动填写");
  }
}

const noCover = () => new Refusal(502, "封面暂时无法读取");
const notACover = () => new Refusal(400, "不支持这个封面地址");

/**
 * Handed to followPublic as its means of fetching, so an address fetched through it has passed the
 * host check. URL leaves port empty for 443, so only other ports are refused.
 */
function fetchFromCoverHost(address: URL, init: RequestInit) {
  if (address.protocol !== "https:" || address.port || !isCoverHost(address.hostname)) throw notACover();
  return fetchPublic(address, init);
}

/** Only pictures, only small ones and only from the known hosts: otherwise this would be an open proxy. */
export async function fetchCover(address: string) {
  if (!URL.canParse(address)) throw notACover();
  try {
    // One signal for the whole fetch, so redirects do not each start a new wait.
    const signal = AbortSignal.timeout(WAIT_MS);
    const response = await followPublic(new URL(address), { signal }, fetchFromCoverHost);
    const bytes = response && (await bytesWithin(response, COVER_MEGABYTES));
    // The format is read from the bytes, and the type sent on follows from it, not from the header
    // that the host gave.
    const format = response?.ok && bytes && imageFormat(bytes);
    if (!format) throw noCover();
    return { bytes: new Uint8Array(bytes), type: format === "jpg" ? "image/jpeg" : `image/${format}` };
  } catch (error) {
    // Lets a Refusal through unchanged, so that a refused address remains a 400; other errors
    // become the 502.
    throw error instanceof Refusal ? error : noCover();
  }
}
