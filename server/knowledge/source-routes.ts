/*
 * Answers the HTTP requests about sources, from collecting and uploading to correcting, drafting,
 * trashing and extracting. A handler takes the user from the context, reads the body or id, and
 * leaves the work to stores built once per call of `knowledgeSources`. Writes are mostly answered
 * with what `show` reads afterwards, so the client gets the state that was stored. Two routes are
 * mounted under both families, the others under one or none.
 */
import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { createFiles, readUpload } from "../core/files";
import { expectRevision, idParam, Refusal, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { extractBody, parseBody, sourceBody, sourceChange, trashBody } from "./bodies";
import { createPreparationJobs, showJob } from "./jobs";
import { KNOWLEDGE_META } from "./meta";
import { createOriginals } from "./originals";
import { beginningOf, createSources, sourceRow } from "./sources";
import { readPasted } from "./text/readPasted";
import { createWorkspace } from "./workspace";

const MEGABYTES = 20;

export function knowledgeSources(backend: Backend) {
  const sources = createSources(backend);
  const originals = createOriginals(backend);
  const jobs = createPreparationJobs(backend);
  const workspace = createWorkspace(backend);
  // Finds trashed sources too, so they can still be opened and downloaded. Only the PUT handler
  // asks for a live one itself.
  const sourceOf = (context: Context<SignedIn>) => sources.find(context.var.userId, idParam(context));

  /** A page's evidence opens its source under either family. */
  const cited = new Hono<SignedIn>()
    .get("/sources/:id", (context) => {
      const [user, source] = [context.var.userId, sourceOf(context)];
      // A missing or non-numeric `revision` gives NaN and an empty one 0; both are falsy and lead
      // to the current text. With `?revision=3` the snapshot of revision 3 is returned.
      const revision = Number(context.req.query("revision"));
      if (revision) return context.json(sources.snapshot(user, source, revision));
      const shown = sources.show(user, source);
      return context.json(context.req.query("beginning") ? beginningOf(shown) : shown);
    })
    .post("/sources/:id/trash", async (context) => {
      const { restore } = await readBody(context, trashBody);
      workspace.trash(context.var.userId, { source_ids: [idParam(context)] }, restore);
      // The source is looked up again after the call, so the answer does not rest on a row read
      // before it.
      return context.json(sources.show(context.var.userId, sourceOf(context)));
    });

  const prepared = new Hono<SignedIn>()
    .post("/sources", async (context) => {
      const user = context.var.userId;
      const { content, ...details } = await readBody(context, sourceBody);
      const source = writeOnce(backend, user, idempotencyKey(context), {
        scope: "knowledge_source",
        write: () => sources.collect(user, { content, ...details }).id,
        find: (id) => sources.sources.get(user, id),
        // Going through `revise` means that the same text adds no revision.
        change: (source) => sources.revise(user, source, content, details),
      });
      return context.json({ source: sources.show(user, source) });
    })
    .post("/upload", async (context) => {
      const user = context.var.userId;
      const file = await readUpload(context, "file", MEGABYTES);
      const source = await originals.upload(user, file, idempotencyKey(context));
      return context.json({ source: sources.show(user, source) });
    })
    .get("/sources/:id/download", (context) => {
      const source = sourceOf(context);
      const { file, original_name: name } = source;
      if (file) return createFiles(backend).send(context, { ...file, name }, "download");
      // Without a file, the text as it was collected is sent, which can differ from the corrected
      // text on screen.
      return context.text(sources.originalOf(context.var.userId, source), 200, {
        "Content-Disposition": "attachment",
      });
    })
    .put("/sources/:id", async (context) => {
      const { content, draft_title, draft_content, ...expected } = await readBody(context, sourceChange);
      const user = context.var.userId;
      const source = sources.findLive(user, idParam(context));
      // Checked before either branch, so a draft is also refused when the source's text has moved
      // on since the client read it.
      expectRevision(source, expected.expected_revision, sourceRow(source));
      // Content wins over a draft sent in the same request, which is then not saved.
      if (content) return context.json(sources.show(user, sources.correct(user, source, content)));
      if (!draft_content) throw new Refusal(400, "正文不能为空");
      const draft = { title: draft_title, content: draft_content };
      // Drafts have a revision of their own, checked inside `saveDraft` besides the one above.
      return context.json(
        sources.show(user, sources.saveDraft(user, source, draft, expected.expected_draft_revision)),
      );
    })
    .post("/sources/:id/parse", async (context) => {
      const user = context.var.userId;
      return context.json(sources.show(user, await originals.parseAgain(user, idParam(context))));
    })
    .post("/sources/:id/extract", async (context) => {
      const { use_draft } = await readBody(context, extractBody);
      return context.json(showJob(jobs.extract(context.var.userId, idParam(context), use_draft)));
    });

  return new Hono<SignedIn>()
    .get("/knowledge/meta", (context) => context.json(KNOWLEDGE_META))
    .post("/knowledge/parse", async (context) => {
      const { input } = await readBody(context, parseBody);
      return context.json(await readPasted(context.var.userId, input, context.req.raw.signal));
    })
    .route("/knowledge-bases", cited)
    .route("/knowledge-preparation", cited)
    .route("/knowledge-preparation", prepared);
}
