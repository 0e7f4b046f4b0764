/*
 * Serves the signed-in user's WeChat collector page: status, recent items, a new binding code,
 * preferences and unbinding. Each handler takes the user from the session's context and leaves the
 * work to the collector and the bindings.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { readBody, type SignedIn } from "../../core/http";
import { filingTarget, isKnownSection } from "../filing";
import { createBindings } from "./bindings";
import { createCollector } from "./collector";

/** Fields that this version does not know are kept. */
const preferences = z
  .looseObject({ ...filingTarget, auto_compile: z.boolean().default(false) })
  .check(isKnownSection);
/**
 * Unknown fields are stored too, so this bounds what one user can put there.
 */
const PREFERENCES_LIMIT = 16 * 1024;

export function wechatCollector(backend: Backend) {
  const { status, articleService, savePreferences, recent } = createCollector(backend);
  // The collector builds its own bindings. Both see the same state, because it lives in the
  // backend's records.
  const { newCode, unbind } = createBindings(backend);

  return new Hono<SignedIn>()
    .basePath("/integrations/wechat-collector")
    .get("/status", (context) => context.json(status(context.var.userId)))
    .get("/article-service/status", (context) => context.json(articleService(context.var.userId)))
    .get("/recent", (context) => context.json(recent(context.var.userId)))
    .post("/binding-code", (context) => context.json(newCode(context.var.userId)))
    .put("/preferences", async (context) => {
      // Saved before the status is read, so the answer shows the new preferences.
      savePreferences(context.var.userId, await readBody(context, preferences, PREFERENCES_LIMIT));
      return context.json(status(context.var.userId));
    })
    .delete("/binding", (context) => {
      unbind(context.var.userId);
      return context.json(status(context.var.userId));
    });
}
