/*
 * Maps HTTP requests onto the tag operations for the signed-in user. Each change runs in one
 * transaction, because it may rewrite many notes one by one.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import { createNoteTags } from "./tags";

/**
 * Trimming comes before the length check, so a name of blanks counts as empty.
 */
const name = z.string().trim().min(1, "标签名称不能为空");

/** The tags of quick notes. A name such as "读书/小说" is one encoded segment of the path. */
export function noteTags(backend: Backend) {
  const { data } = backend;
  const tags = createNoteTags(backend);

  return new Hono<SignedIn>()
    .get("/tags", (context) => context.json(tags.list(context.var.userId)))
    .put("/tags/:name", async (context) => {
      // The body is awaited before the transaction opens, as the callback below runs
      // synchronously.
      const { newName } = await readBody(context, z.object({ newName: name }));
      data.transaction(() => tags.rename(context.var.userId, context.req.param("name"), newName));
      return context.json({});
    })
    .post("/tags/:name/merge", async (context) => {
      const { to } = await readBody(context, z.object({ to: name }));
      const updated = data.transaction(() => tags.merge(context.var.userId, context.req.param("name"), to));
      return context.json({ updated });
    })
    .delete("/tags/:name", (context) => {
      const { userId } = context.var;
      // Only the exact text `true` throws notes away; `1` or a missing value just takes the tag
      // out.
      const remove = context.req.query("delete_notes") === "true" ? tags.removeWithNotes : tags.remove;
      data.transaction(() => remove(userId, context.req.param("name")));
      return context.json({});
    });
}
