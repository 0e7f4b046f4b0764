import type { AiFollowup } from "common/agent-runs";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, notFound, type SignedIn } from "../core/http";
import { createFollowups } from "./followups";

export function followups(backend: Backend) {
  const { claimDue, complete } = createFollowups(backend);
  return new Hono<SignedIn>()
    .post("/ai/followups/due/claim", (context) =>
      context.json(
        claimDue(context.var.userId).map(({ id, title, note }): AiFollowup => ({ id, title, note })),
      ),
    )
    .put("/ai/followups/:id/complete", (context) => {
      if (!complete(context.var.userId, idParam(context))) throw notFound("跟进事项不存在或已被删除");
      return context.json({});
    });
}
