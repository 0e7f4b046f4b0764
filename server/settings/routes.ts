/*
 * Lets a signed-in user read, merge and delete settings. The body is checked in full before the
 * write, so a malformed change stores nothing.
 */
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import { createSettings, settingChanges } from "./settings";

export function settings(backend: Backend) {
  const { read, write, remove } = createSettings(backend);

  return new Hono<SignedIn>()
    .get("/settings", (context) => context.json(read(context.var.userId, context.req.query("prefix"))))
    .put("/settings", async (context) => {
      write(context.var.userId, await readBody(context, settingChanges));
      return context.json({ ok: true });
    })
    .delete("/settings/:key", (context) => {
      // Answers ok even when the key isn't there, so a delete can be repeated.
      remove(context.var.userId, context.req.param("key"));
      return context.json({ ok: true });
    });
}
