import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import {
  approveBody,
  cardChange,
  dismissBody,
  planChange,
  prepareBody,
  selectionBody,
  trashBody,
} from "./bodies";
import { createCards } from "./cards";
import { createPreparationJobs, showJob } from "./jobs";
import { createWorkspace } from "./workspace";

export function knowledgePreparation(backend: Backend) {
  const workspace = createWorkspace(backend);
  const cards = createCards(backend);
  const jobs = createPreparationJobs(backend);
  const jobOf = (context: Context<SignedIn>) => jobs.find(context.var.userId, idParam(context));

  function openCard(context: Context<SignedIn>, expectedRevision: number) {
    const user = context.var.userId;
    return { user, card: cards.findOpen(user, idParam(context), expectedRevision) };
  }

  return new Hono<SignedIn>()
    .basePath("/knowledge-preparation")
    .get("/workspace", (context) => {
      const [user, since] = [context.var.userId, context.req.query("since")];
      return context.json(since ? workspace.showSince(user, since) : workspace.show(user));
    })
    .on("POST", ["/sources/trash", "/candidates/trash", "/jobs/trash", "/trash"], async (context) =>
      context.json(workspace.trash(context.var.userId, await readBody(context, selectionBody))),
    )
    .put("/candidates/:id", async (context) => {
      const { expected_revision, ...wanted } = await readBody(context, cardChange);
      const { user, card } = openCard(context, expected_revision);
      return context.json(cards.show(user, cards.change(user, card, wanted)));
    })
    .post("/candidates/:id/prepare", async (context) => {
      const body = await readBody(context, prepareBody);
      const { user, card } = openCard(context, body.expected_revision);
      return context.json(showJob(cards.prepare(user, card, body)));
    })
    .put("/candidates/:id/plan", async (context) => {
      const body = await readBody(context, planChange);
      const { user, card } = openCard(context, body.expected_revision);
      return context.json(cards.show(user, cards.changePlan(user, card, body)));
    })
    .post("/candidates/:id/approve", async (context) => {
      const body = await readBody(context, approveBody);
      const { user, card } = openCard(context, body.expected_revision);
      return context.json(cards.show(user, cards.approve(user, card, body.expected_plan_version)));
    })
    .post("/candidates/:id/dismiss", async (context) => {
      const { user, card } = openCard(context, (await readBody(context, dismissBody)).expected_revision);
      return context.json(cards.show(user, cards.dismiss(user, card)));
    })
    .post("/candidates/:id/trash", async (context) => {
      const { restore } = await readBody(context, trashBody);
      const { candidates } = workspace.trash(
        context.var.userId,
        { candidate_ids: [idParam(context)] },
        restore,
      );
      return context.json(candidates[0]);
    })
    .post("/jobs/:id/retry", (context) =>
      context.json(showJob(jobs.retry(context.var.userId, jobOf(context)))),
    )
    .post("/jobs/:id/cancel", (context) =>
      context.json(showJob(jobs.cancel(context.var.userId, jobOf(context)))),
    )
    .post("/jobs/:id/trash", async (context) => {
      const { restore } = await readBody(context, trashBody);
      workspace.trash(context.var.userId, { job_ids: [idParam(context)] }, restore);
      return context.json(showJob(jobOf(context)));
    });
}
