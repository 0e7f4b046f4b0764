/*
 * Serves a reader's WeRead connection, shelf sync and books over HTTP. The connection routes check
 * and store the key or drop it, and clear sync state that no longer fits it. The workspace routes
 * join the stored shelf with the connection state, the sync status and the year plan. Both sets
 * take the user from the signed-in context and hand it to each helper, so what is read or changed
 * is tied to that account. Input passes a schema before it reaches a helper that writes.
 */
import { bookReadingStatus, type ReadingWorkspaceState } from "common/reading";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { checkInput, idParam, readBody, type SignedIn } from "../core/http";
import { connectionBody, itemQuery, officialQuestion, syncBody, tagsBody } from "./bodies";
import { bookOf, createBooks, type StoredBook } from "./books";
import { createConnections } from "./connection";
import { exportBook } from "./exportBook";
import { createItems } from "./items";
import { syncOf } from "./sync";
import { createYearRecords } from "./year-records";

export function readingConnection(backend: Backend) {
  const connections = createConnections(backend);
  const sync = syncOf(backend);

  return new Hono<SignedIn>()
    .get("/reading/connection", (context) => context.json(connections.shown(context.var.userId)))
    .post("/reading/connection", async (context) => {
      const user = context.var.userId;
      // If connecting throws, the lines below are not reached, so an earlier failed sync stays
      // visible.
      await connections.connect(user, (await readBody(context, connectionBody)).api_key);
      // It would go on saying that the connection has failed.
      if (sync.status(user)?.status === "failed") sync.forget(user);
      return context.json(connections.shown(user));
    })
    .delete("/reading/connection", (context) => {
      const user = context.var.userId;
      // Disconnecting is passed in as a callback, so the sync code decides when it runs relative
      // to dropping its own state.
      sync.forget(user, () => connections.disconnect(user));
      return context.json(connections.shown(user));
    })
    .post("/reading/sync", async (context) =>
      context.json({ books: await sync.syncShelf(context.var.userId) }),
    );
}

export function readingWorkspace(backend: Backend) {
  const connections = createConnections(backend);
  const books = createBooks(backend);
  const items = createItems(backend);
  const { plannedBooks } = createYearRecords(backend);
  const sync = syncOf(backend);

  // The planned set is read once per call and then looked up for each book, so a long shelf costs
  // one pass over the year records.
  function shown(user: number, stored: StoredBook[]) {
    const planned = plannedBooks(user);
    return stored.map((book) => bookOf(book, planned.has(book.id)));
  }

  return new Hono<SignedIn>()
    .get("/reading/workspace", (context) => {
      const user = context.var.userId;
      const arrangement = books.arrangement(user);
      // A user without an arrangement gets an empty group list. An undefined article_collection is
      // dropped by JSON, so the client sees that key only when there are articles.
      return context.json({
        connection: connections.state(user),
        books: shown(user, books.list(user)),
        sync: sync.status(user),
        shelf_groups: arrangement?.groups ?? [],
        article_collection: arrangement?.has_articles ? {} : undefined,
      } satisfies ReadingWorkspaceState);
    })
    .get("/reading/workspace/sync", (context) => context.json(sync.status(context.var.userId)))
    .post("/reading/workspace/sync", async (context) =>
      context.json(sync.start(context.var.userId, await readBody(context, syncBody))),
    )
    .post("/reading/workspace/sync/pause", (context) => context.json(sync.pause(context.var.userId)))
    .get("/reading/workspace/items", (context) =>
      context.json(items.page(context.var.userId, checkInput(itemQuery, context.req.query()))),
    )
    .get("/reading/workspace/books/:id/export", (context) =>
      context.json(exportBook(backend, context.var.userId, idParam(context))),
    )
    .post("/reading/workspace/official/:kind", async (context) => {
      const user = context.var.userId;
      const input = await readBody(context, z.looseObject({}));
      // The kind from the path is spread last and so wins over a kind in the body. The loose
      // schema above only requires an object; the real check happens here.
      const asked = checkInput(officialQuestion, { ...input, kind: context.req.param("kind") });
      // Clients name a book by its local id, while the question needs the external one. The lookup
      // is by user, so a book id is resolved within that user's books. Kinds without a book_id
      // pass unchanged.
      const question =
        "book_id" in asked ? { ...asked, book: books.find(user, asked.book_id).external_id } : asked;
      const data = await connections.ask(user, (weRead) => weRead.official(question));
      return context.json({ data, fetched_at: backend.clock.now().toISOString() });
    })
    .get("/reading/books", (context) => {
      const user = context.var.userId;
      const { q = "", status = "all", include_linked } = context.req.query();
      // An empty q matches every book, because every string includes the empty string.
      const wanted = q.trim().toLowerCase();
      // Linked books are left out unless include_linked is exactly "1". Title and author are
      // joined with a space, so one query can match either or run across both.
      const found = books
        .list(user, { includeLinked: include_linked === "1" })
        .filter((book) => `${book.title} ${book.author}`.toLowerCase().includes(wanted))
        .filter((book) => status === "all" || bookReadingStatus(book) === status);
      return context.json(shown(user, found));
    })
    .get("/reading/books/:id", (context) => {
      const user = context.var.userId;
      const book = books.find(user, idParam(context));
      return context.json({ ...shown(user, [book])[0], chapters: books.chapters(user, book.id) });
    })
    .get("/reading/items/search", (context) =>
      context.json(items.page(context.var.userId, checkInput(itemQuery, context.req.query())).items),
    )
    .put("/reading/items/:id/tags", async (context) => {
      const { tags } = await readBody(context, tagsBody);
      return context.json({ tags: items.setTags(context.var.userId, idParam(context), tags) });
    });
}
