import type { KnowledgeBaseDetail } from "common/knowledge-bases";
import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { backupOf } from "./backupOf";
import { createBases } from "./bases";
import { baseBody, baseChange, chapterStartBody, directoryBody, orderBody } from "./bodies";
import { createDirectories } from "./directories";
import { createEvidence } from "./evidence";
import { pageRow } from "./pages";
import type { StoredBase } from "./records";
import { removeBase } from "./removeBase";

export function knowledgeBases(backend: Backend) {
  const bases = createBases(backend);
  const directories = createDirectories(backend);
  const evidence = createEvidence(backend);
  const baseOf = (context: Context<SignedIn>) => bases.find(context.var.userId, idParam(context));

  function detailOf(user: number, base: StoredBase): KnowledgeBaseDetail {
    const live = bases.livePagesOf(user, base.id);
    return {
      ...base,
      page_count: live.length,
      pages: bases.pagesOf(user, base.id).map(pageRow),
      sources: evidence.sourcesOf(user, live),
      directories: directories.list(user, base.id),
      maintenance: evidence.remindersOf(user, live),
    };
  }

  return new Hono<SignedIn>()
    .basePath("/knowledge-bases")
    .get("/", (context) => {
      const user = context.var.userId;
      return context.json(
        bases.bases
          .list(user)
          .map((base) => bases.show(user, base))
          .reverse(),
      );
    })
    .post("/", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, baseBody);
      const base = writeOnce(backend, user, idempotencyKey(context), {
        scope: "knowledge_base",
        write: () => bases.create(user, fields).id,
        find: (id) => bases.bases.get(user, id),
        change: ({ id }) => bases.change(user, id, fields),
      });
      return context.json(detailOf(user, base));
    })
    .get("/:id", (context) => context.json(detailOf(context.var.userId, baseOf(context))))
    .put("/:id", async (context) => {
      const { expected_revision, ...wanted } = await readBody(context, baseChange);
      const [user, base] = [context.var.userId, baseOf(context)];
      expectRevision(base, expected_revision);
      return context.json(detailOf(user, bases.change(user, base.id, wanted)));
    })
    .delete("/:id", (context) => {
      removeBase(backend, context.var.userId, baseOf(context).id);
      return context.json({ ok: true });
    })
    .get("/:id/export", async (context) =>
      context.body(await backupOf(backend, context.var.userId, baseOf(context)), 200, {
        "Content-Type": "application/json",
        "Content-Disposition": "attachment",
      }),
    )
    .post("/:id/directories", async (context) => {
      const wanted = await readBody(context, directoryBody);
      return context.json(directories.create(context.var.userId, baseOf(context).id, wanted));
    })
    .put("/:id/directories/order", async (context) => {
      const { parent, ordered_ids } = await readBody(context, orderBody);
      directories.reorder(context.var.userId, baseOf(context).id, parent, ordered_ids);
      return context.json({ ok: true });
    })
    .put("/:id/chapter-start", async (context) => {
      const { start } = await readBody(context, chapterStartBody);
      bases.touch(context.var.userId, baseOf(context).id, { chapter_start: start });
      return context.json({ ok: true });
    });
}
