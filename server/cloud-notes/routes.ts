/*
 * Maps the requests under /cloud-notes to the parts that do the work. A handler takes the user
 * from the sign-in, reads its path, query or body, calls one of the parts and answers in JSON.
 * Creating and saving also pass on a short hash of the Authorization header, by which a note
 * remembers who wrote its text last. Single notes leave through showCloudNote, which drops the
 * fields meant for the server alone. The fixed paths such as state and export are registered
 * before :id, because Hono runs matching handlers in order of registration and :id would match
 * them too.
 */
import { createHash } from "node:crypto";
import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, Refusal, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { dailyNote, noteChange, noteFields } from "./bodies";
import { createHandOffs } from "./hand-offs";
import { createHistory } from "./history";
import { createListing } from "./listing";
import { createCloudNotes } from "./notes";
import { createChangeCounter, showCloudNote } from "./records";

/** Each device has a sign-in of its own. */
const writerOf = (context: Context) =>
  createHash("sha256")
    .update(context.req.header("Authorization") ?? "")
    .digest("hex")
    .slice(0, 12);

export function cloudNotes(backend: Backend) {
  const notes = createCloudNotes(backend);
  const listing = createListing(backend);
  const history = createHistory(backend);
  const handOffs = createHandOffs(backend);
  const { signature } = createChangeCounter(backend);
  // Looks the id up together with the signed-in user. The history list, the relations and the
  // hand-offs take their note from here, so a failed lookup ends the request before they are
  // asked.
  const noteOf = (context: Context<SignedIn>) => notes.find(context.var.userId, idParam(context));

  return new Hono<SignedIn>()
    .get("/cloud-notes", (context) => {
      const { search, notebook, tag, sort, marked, trash, summary, limit = "" } = context.req.query();
      // A flag is on just for the exact text true; a missing value or 1 leaves it off.
      const filter = { search, notebook, tag, sort, marked: marked === "true", trash: trash === "true" };
      // Takes plain digits, so 20 limits the list to 20 notes, while an empty value, -1 or 1.5
      // sets no limit.
      const most = /^\d+$/.test(limit) ? Number(limit) : undefined;
      return context.json(listing.overview(context.var.userId, filter, summary === "true", most));
    })
    .get("/cloud-notes/state", (context) => context.json({ signature: signature(context.var.userId) }))
    .get("/cloud-notes/note-options", (context) =>
      context.json(listing.options(context.var.userId, context.req.query("search") ?? "")),
    )
    .get("/cloud-notes/export", (context) => {
      const notebook = context.req.query("notebook");
      if (!notebook) throw new Refusal(400, "请选择要下载的笔记本");
      return context.json(listing.asMarkdown(context.var.userId, notebook));
    })
    .post("/cloud-notes", async (context) => {
      const fields = await readBody(context, noteFields);
      const user = context.var.userId;
      // The write step returns just the id and find reads the note by it, so a repeated request
      // can be answered with the note that the first one made.
      const note = writeOnce(backend, user, idempotencyKey(context), {
        scope: "cloud-note",
        write: () => notes.create(user, fields, writerOf(context)).id,
        find: (id) => notes.notes.get(user, id),
      });
      return context.json(showCloudNote(note));
    })
    .post("/cloud-notes/today", async (context) => {
      const { date } = await readBody(context, dailyNote);
      return context.json(showCloudNote(notes.daily(context.var.userId, date)));
    })
    .get("/cloud-notes/:id", (context) => context.json(showCloudNote(noteOf(context))))
    .put("/cloud-notes/:id", async (context) => {
      // The expected revision is a condition of the save and not a field of the note, so it is
      // taken out of the patch. Without one, the save is not refused as stale.
      const { expected_revision, ...patch } = await readBody(context, noteChange);
      const saved = notes.save(
        context.var.userId,
        idParam(context),
        patch,
        expected_revision,
        writerOf(context),
      );
      return context.json(showCloudNote(saved));
    })
    .delete("/cloud-notes/:id", (context) => {
      notes.throwAway(context.var.userId, idParam(context));
      return context.json({});
    })
    .post("/cloud-notes/:id/restore", (context) =>
      context.json(showCloudNote(notes.restore(context.var.userId, idParam(context)))),
    )
    .post("/cloud-notes/:id/mark", (context) =>
      context.json(showCloudNote(notes.toggleMark(context.var.userId, idParam(context)))),
    )
    .get("/cloud-notes/:id/history", (context) =>
      context.json(history.list(context.var.userId, noteOf(context).id)),
    )
    .post("/cloud-notes/:id/history/:version/restore", (context) => {
      // The path holds two ids: the first call reads the note's, the second the version's.
      const note = notes.restoreVersion(context.var.userId, idParam(context), idParam(context, "version"));
      return context.json(showCloudNote(note));
    })
    .get("/cloud-notes/:id/relations", (context) =>
      context.json(listing.relations(context.var.userId, noteOf(context))),
    )
    .get("/cloud-notes/:id/knowledge", (context) =>
      context.json(handOffs.statusOf(context.var.userId, noteOf(context))),
    )
    .post("/cloud-notes/:id/knowledge", (context) =>
      context.json(handOffs.handOver(context.var.userId, noteOf(context))),
    );
}
