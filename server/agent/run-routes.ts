import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import { createAgentRuns } from "../outside/agent-runs";

const decisionSchema = z.object({ decision: z.enum(["approved", "rejected"]) });

export function agentRuns(backend: Backend) {
  const runs = createAgentRuns(backend);

  return new Hono<SignedIn>()
    .get("/harness/runs", (context) => {
      const todo = context.req.query("target_todo_id");
      return context.json(runs.list(context.var.userId, todo ? Number(todo) : undefined));
    })
    .get("/harness/approvals", (context) =>
      context.json(runs.approvals(context.var.userId, context.req.query("status") ?? "pending")),
    )
    .post("/harness/approvals/:id", async (context) => {
      const { decision } = await readBody(context, decisionSchema);
      backend.data.transaction(() => runs.resolve(context.var.userId, idParam(context), decision));
      return context.json({});
    });
}
