/*
 * Exposes the year plan, WeRead matching and the book catalogue to signed-in users, and cover
 * pictures through a separate router. Year records are checked by a schema, then created or
 * changed through the record store; matching and linking go through helpers built on the same
 * backend. Covers stand apart because their access check is made inside the handler, by
 * imageViewer.
 */
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { checkInput, expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { imageViewer } from "../core/sessions";
import { linkBody, matchBody, newYearRecord, searchQuery, yearQuery, yearRecordChange } from "./bodies";
import { fetchCover, searchCatalog } from "./catalog";
import { createMatching } from "./matching";
import { createYearRecords } from "./year-records";

export function readingYear(backend: Backend) {
  const records = createYearRecords(backend);
  const { match, search, link } = createMatching(backend);

  return new Hono<SignedIn>()
    .get("/reading/year-records", (context) =>
      context.json(records.list(context.var.userId, checkInput(yearQuery, context.req.query()).year)),
    )
    .post("/reading/year-records", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, newYearRecord);
      // The callbacks let a repeated request with the same key end at one record: write gives back
      // just the id, find reads that record in its shown form, and change puts the submitted
      // fields on it instead of inserting another.
      const record = writeOnce(backend, user, idempotencyKey(context), {
        scope: "year_record",
        write: () => records.create(user, fields).id,
        find: (id) => records.get(user, id),
        change: ({ id }) => records.change(user, id, fields),
      });
      return context.json(record);
    })
    .put("/reading/year-records/:id", async (context) => {
      const user = context.var.userId;
      // expected_revision is split off because it is a condition on the write, not a field to
      // store.
      const { expected_revision, ...patch } = await readBody(context, yearRecordChange);
      // Lookup comes first, so a missing record is reported as such before revisions are compared.
      // Nothing is written unless the comparison passes.
      const record = records.find(user, idParam(context));
      expectRevision(record, expected_revision);
      return context.json(records.change(user, record.id, patch));
    })
    .delete("/reading/year-records/:id", (context) => {
      records.remove(context.var.userId, idParam(context));
      return context.json({});
    })
    .post("/reading/weread/match", async (context) => {
      const { title, author } = await readBody(context, matchBody);
      return context.json(await match(context.var.userId, title, author));
    })
    .get("/reading/weread/search", async (context) =>
      context.json(await search(context.var.userId, checkInput(searchQuery, context.req.query()).q)),
    )
    .post("/reading/weread/link", async (context) =>
      context.json(await link(context.var.userId, (await readBody(context, linkBody)).external_id)),
    )
    .get("/reading/catalog/search", async (context) =>
      context.json(await searchCatalog(checkInput(searchQuery, context.req.query()).q)),
    );
}

export const readingCovers = (backend: Backend) =>
  new Hono<SignedIn>().get("/reading/catalog/cover", async (context) => {
    // Must run before the fetch, so that a request without a valid viewer causes no outside
    // traffic.
    imageViewer(backend, context);
    const { bytes, type } = await fetchCover(context.req.query("url") ?? "");
    // The type comes from fetchCover. "private" keeps shared caches from storing the answer, and
    // 604800 seconds let the browser reuse it for seven days.
    return context.body(bytes, 200, { "Content-Type": type, "Cache-Control": "private, max-age=604800" });
  });
