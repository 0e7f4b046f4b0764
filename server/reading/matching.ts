/*
 * Finds WeRead books for a search or for a given title and author. A match looks on the user's own
 * shelf first and asks the catalogue only when no single book there fits. A clear catalogue hit is
 * then linked, which stores it as a local book; otherwise the candidates are left for a choice.
 * Questions to WeRead go through the connection's ask.
 */
import type { WeReadCandidate, WeReadMatchResult } from "common/reading";
import type { Backend } from "../core/backend";
import { bookOf, createBooks } from "./books";
import { createConnections } from "./connection";

/** Without what stands in brackets (edition, nationality), signs and spaces. */
const essence = (text: string) =>
  text
    .normalize("NFKC")
    .toLowerCase()
    .replace(/\([^)]*\)|\[[^\]]*\]|【[^】]*】/g, "")
    .replace(/[^\p{L}\p{N}]/gu, "");

/** The one book of this title, with or without its subtitle, whose author does not contradict the given one. */
function onlyMatch<Book extends { title: string; author: string }>(
  books: Book[],
  title: string,
  author: string,
) {
  // Full-width brackets are normalised before they are cut, so "Sea（2nd ed.）" becomes "sea".
  const [wantedTitle, wantedAuthor] = [essence(title), essence(author)];
  const fitting = books.filter((book) => {
    // "Sea: A Story" is tried as "seaastory" and as "sea", so a wanted "Sea" fits it. The wanted
    // title itself is not shortened.
    const titles = [book.title, book.title.replace(/[:：].*/, "")].map(essence);
    const writer = essence(book.author);
    // Either name may contain the other. A missing author contradicts nobody, since the empty
    // string is part of any text.
    return titles.includes(wantedTitle) && (writer.includes(wantedAuthor) || wantedAuthor.includes(writer));
  });
  // A title of signs alone has an empty essence and matches nothing; two fitting books give no
  // match rather than a guess.
  return wantedTitle && fitting.length === 1 ? fitting[0] : undefined;
}

export function createMatching(backend: Backend) {
  const connections = createConnections(backend);
  const books = createBooks(backend);

  async function search(user: number, query: string): Promise<WeReadCandidate[]> {
    const hits = await connections.ask(user, (weRead) => weRead.search(query));
    const known = books.byExternalId(user);
    return hits.map((hit) => {
      const book = known.get(hit.external_id);
      // A book that has left the shelf keeps its local id but is not on_shelf; an unknown one gets
      // false and null.
      return { ...hit, on_shelf: book?.source_removed === false, local_book_id: book?.id ?? null };
    });
  }

  async function link(user: number, externalId: string) {
    const { book } = await connections.ask(user, (weRead) => weRead.detail(externalId));
    return bookOf(books.link(user, book));
  }

  async function match(user: number, title: string, author: string): Promise<WeReadMatchResult> {
    // Asked up front, so an unconnected user is refused even where the local shelf could have
    // answered.
    connections.expectConnected(user);
    const shelf = books.list(user).filter((book) => !book.source_removed);
    const shelved = onlyMatch(shelf, title, author);
    if (shelved) return { match: bookOf(shelved), source: "shelf", candidates: [] };
    const candidates = await search(user, title.replace(/[《》]/g, ""));
    // Sold-out books cannot be the match but still appear among the returned candidates.
    const available = candidates.filter(({ soldout }) => !soldout);
    const hit = onlyMatch(available, title, author);
    return { match: hit ? await link(user, hit.external_id) : null, source: "catalog", candidates };
  }

  return { search, link, match };
}
