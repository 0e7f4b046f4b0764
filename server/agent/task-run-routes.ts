/*
 * Gives the task panel its HTTP routes for agent runs and their approvals. Reading goes to
 * `createTaskRuns`, and a decision goes to `createRuns`, which the conversation's confirmations
 * belong to as well. Each route passes on the signed-in user's id.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import { createJournal } from "./runs/journal";
import { createRuns } from "./runs/runs";
import { createTaskRuns } from "./task-runs";

/**
 * The panel's own words, turned into `confirmed` and `cancelled` before `decide` is called.
 */
const approvalDecision = z.object({ decision: z.enum(["approved", "rejected"]) });

export function taskRuns(backend: Backend) {
  const { list, show, pendingApprovals } = createTaskRuns(backend);
  const { decide } = createRuns(backend);

  return new Hono<SignedIn>()
    .get("/harness/runs", (context) => {
      // A missing or empty parameter becomes undefined, which lists the runs of all tasks, and not
      // task 0.
      const todo = context.req.query("target_todo_id");
      return context.json(list(context.var.userId, todo ? Number(todo) : undefined));
    })
    .get("/harness/runs/:id", (context) => {
      const user = context.var.userId;
      return context.json(show(user, createJournal(backend, user, idParam(context)).run()));
    })
    .get("/harness/approvals", (context) => context.json(pendingApprovals(context.var.userId)))
    .post("/harness/approvals/:id", async (context) => {
      const { decision } = await readBody(context, approvalDecision);
      decide(
        context.var.userId,
        context.req.param("id"),
        decision === "approved" ? "confirmed" : "cancelled",
      );
      return context.json({});
    });
}
