import { type CatalogBook, isCoverHost } from "common/reading";
import { z } from "zod";
import { Refusal } from "../core/http";
import { imageFormat } from "../core/images";
import { fetchPublic, fetchTrusted } from "../core/outbound";

const WAIT_MS = 12_000;
const REDIRECTS = 3;
const COVER_BYTES = 2 * 2 ** 20;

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
    throw new Refusal(502, "书籍资料服务暂时无法访问，可以继续手动填写");
  }
}

const noCover = () => new Refusal(502, "封面暂时无法读取");

async function followToCover(wanted: string) {
  const signal = AbortSignal.timeout(WAIT_MS);
  let next = wanted;
  for (let hop = 0; hop <= REDIRECTS; hop++) {
    const address = URL.canParse(next) ? new URL(next) : undefined;
    if (address?.protocol !== "https:" || address.port || !isCoverHost(address.hostname)) {
      throw new Refusal(400, "不支持这个封面地址");
    }
    const response = await fetchPublic(address, { signal });
    if (response.ok) return response;
    await response.body?.cancel();
    const location = response.headers.get("Location");
    if (!location) break;
    next = new URL(location, address).href;
  }
  throw noCover();
}

/** Only pictures, only small ones and only from the known hosts: otherwise this would be an open proxy. */
export async function fetchCover(address: string) {
  try {
    const pieces: Uint8Array[] = [];
    let size = 0;
    for await (const piece of (await followToCover(address)).body ?? []) {
      size += piece.length;
      if (size > COVER_BYTES) throw noCover();
      pieces.push(piece);
    }
    const bytes = Buffer.concat(pieces);
    const format = imageFormat(bytes);
    if (!format) throw noCover();
    return { bytes, type: format === "jpg" ? "image/jpeg" : `image/${format}` };
  } catch (error) {
    throw error instanceof Refusal ? error : noCover();
  }
}
