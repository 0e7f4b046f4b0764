import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { createBases } from "./bases";
import { pageBody, pageChange, restoreBody, starBody, trashBody, verifyBody } from "./bodies";
import { createEvidence } from "./evidence";
import { createPages, pageRow } from "./pages";
import type { StoredPage } from "./records";

export function knowledgePages(backend: Backend) {
  const bases = createBases(backend);
  const pages = createPages(backend);
  const evidence = createEvidence(backend);
  const pageOf = (context: Context<SignedIn>) => pages.find(context.var.userId, idParam(context));
  const answer = (context: Context<SignedIn>, page: StoredPage) =>
    context.json(pages.show(context.var.userId, page));

  function pageToWrite(context: Context<SignedIn>, expectedRevision: number) {
    const page = pages.findLive(context.var.userId, idParam(context));
    expectRevision(page, expectedRevision, pageRow(page));
    return page;
  }

  return new Hono<SignedIn>()
    .basePath("/knowledge-bases")
    .post("/:id/pages", async (context) => {
      const writing = await readBody(context, pageBody);
      const user = context.var.userId;
      const base = bases.find(user, idParam(context));
      const page = writeOnce(backend, user, idempotencyKey(context), {
        scope: "knowledge_page",
        write: () => pages.create(user, base.id, writing, "新建知识").id,
        find: (id) => pages.pages.get(user, id),
        change: (page) => pages.save(user, page, writing, "手动编辑"),
      });
      return answer(context, page);
    })
    .get("/pages/:id", (context) => answer(context, pageOf(context)))
    .put("/pages/:id", async (context) => {
      const { expected_revision, ...writing } = await readBody(context, pageChange);
      const page = pageToWrite(context, expected_revision);
      return answer(context, pages.save(context.var.userId, page, writing, "手动编辑"));
    })
    .post("/pages/:id/star", async (context) => {
      const { starred } = await readBody(context, starBody);
      return answer(context, pages.star(context.var.userId, pageOf(context), starred));
    })
    .post("/pages/:id/trash", async (context) => {
      const { restore } = await readBody(context, trashBody);
      return answer(context, pages.trash(context.var.userId, pageOf(context), restore));
    })
    .get("/pages/:id/versions", (context) => context.json(pages.history(context.var.userId, pageOf(context))))
    .post("/pages/:id/restore", async (context) => {
      const { version, expected_revision } = await readBody(context, restoreBody);
      return answer(
        context,
        pages.restore(context.var.userId, pageToWrite(context, expected_revision), version),
      );
    })
    .post("/pages/:id/citations/:source/verify", async (context) => {
      const body = await readBody(context, verifyBody);
      const compared = { page: body.expected_page_revision, source: body.expected_source_revision };
      return answer(
        context,
        evidence.verify(context.var.userId, pageOf(context), idParam(context, "source"), compared),
      );
    });
}
