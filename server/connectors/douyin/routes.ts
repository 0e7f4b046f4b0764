import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { readBody, type SignedIn } from "../../core/http";
import { filingTarget, isKnownSection } from "../filing";
import { createCollector } from "./collector";

const pasted = z
  .object({
    ...filingTarget,
    content: z.string().max(100_000, "内容过长，请分批粘贴"),
    auto_compile: z.boolean().default(false),
  })
  .check(isKnownSection);

export function douyinCollector(backend: Backend) {
  const { status, sync } = createCollector(backend);
  return new Hono<SignedIn>()
    .get("/integrations/douyin-favorites/status", (context) => context.json(status(context.var.userId)))
    .post("/integrations/douyin-favorites/sync", async (context) =>
      context.json(await sync(context.var.userId, await readBody(context, pasted))),
    );
}
