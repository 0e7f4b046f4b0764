import { Hono } from "hono";
import { openFollowups } from "../agent/followups";
import type { Backend } from "../backend";
import { idParam, notFound, type SignedIn } from "../http";

export function followups(backend: Backend) {
  const { claimDue, complete } = openFollowups(backend);
  return new Hono<SignedIn>()
    .post("/ai/followups/due/claim", (context) =>
      context.json(claimDue(context.var.userId).map(({ id, title, note }) => ({ id, title, note }))),
    )
    .put("/ai/followups/:id/complete", (context) => {
      if (!complete(context.var.userId, idParam(context))) throw notFound("跟进事项不存在或已被删除");
      return context.json({});
    });
}
