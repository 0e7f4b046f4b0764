/*
 * Maps the agent workspace's HTTP routes onto the thread, run, skill and connector services.
 * Handlers take the user from the signed-in context and pass it to the services along with the ids
 * from the path. Routes that change a thread, submit or retry a run, or decide a confirmation
 * answer with the whole thread, while cancel answers with just the run. A run's events go out as a
 * stream read from its journal.
 */
import { type AgentExtensionCatalog, endsStream, isRunBusy } from "common/agent";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { eventStream } from "../core/eventStream";
import { idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { auditHealth } from "./audit";
import { agentTask, confirmationDecision, newThread, threadMove } from "./bodies";
import { createConnectors } from "./connectors/connectors";
import { showRun } from "./records";
import { createJournal } from "./runs/journal";
import { createRuns } from "./runs/runs";
import { createRuntime } from "./runtime";
import { createSkillPins } from "./skill-pins";
import { createThreads } from "./threads";

/**
 * The services are made once and shared by the handlers. A journal is bound to one user and one
 * run, so it is made per request.
 */
export function agentWorkspace(backend: Backend) {
  const { threads, show, json, create, move } = createThreads(backend);
  const { runs, submit, retry, cancel, decide } = createRuns(backend);
  const runtime = createRuntime(backend);
  const skills = createSkillPins(backend);
  const connectors = createConnectors(backend);

  return new Hono<SignedIn>()
    .get("/agent-workspace/status", (context) => context.json(runtime.status(context.var.userId)))
    .get("/agent-workspace/extensions", (context) =>
      context.json({
        skills: skills.choices(),
        connectors: connectors.choices(context.var.userId),
      } satisfies AgentExtensionCatalog),
    )
    .get("/agent-workspace/threads", (context) =>
      context.body(json(context.var.userId, context.req.query("brief") === "true"), 200, {
        "Content-Type": "application/json",
      }),
    )
    .post("/agent-workspace/threads", async (context) => {
      const user = context.var.userId;
      const body = await readBody(context, newThread);
      // The answer is built from the thread that writeOnce returns, so it does not rely on create
      // having run in this request.
      const thread = writeOnce(backend, user, idempotencyKey(context), {
        scope: "agent_thread",
        write: () => create(user, body).id,
        find: (id) => threads.get(user, id),
      });
      return context.json(show(user, thread.id));
    })
    .get("/agent-workspace/threads/:id", (context) =>
      context.json(show(context.var.userId, idParam(context))),
    )
    .put("/agent-workspace/threads/:id/project", async (context) => {
      const user = context.var.userId;
      // The move must come before show, or the answer would carry the old project.
      move(user, idParam(context), (await readBody(context, threadMove)).projectId);
      return context.json(show(user, idParam(context)));
    })
    .post("/agent-workspace/threads/:id/runs", async (context) => {
      const user = context.var.userId;
      // The body is awaited up front because the write callback below is synchronous.
      const task = await readBody(context, agentTask);
      const key = idempotencyKey(context);
      const run = writeOnce(backend, user, key, {
        scope: "agent_run",
        write: () => submit(user, idParam(context), task, key).id,
        find: (id) => runs.get(user, id),
      });
      // The thread comes from the run itself, not from the path.
      return context.json(show(user, run.thread));
    })
    .post("/agent-workspace/runs/:id/cancel", (context) =>
      context.json(showRun(cancel(context.var.userId, idParam(context)))),
    )
    .post("/agent-workspace/runs/:id/retry", (context) => {
      const user = context.var.userId;
      return context.json(show(user, retry(user, idParam(context)).thread));
    })
    .get("/agent-workspace/runs/:id/events", (context) => {
      const journal = createJournal(backend, context.var.userId, idParam(context));
      // Following is the default: only the exact value "false" turns it off, so "0" still follows.
      const follows = context.req.query("follow") !== "false";
      return eventStream(backend, context, {
        after: journal.eventsAfter,
        watch: journal.watch,
        // Without following, the first check already ends the stream. Otherwise the run is located
        // anew at each check, so a changed status is noticed.
        isOver(last) {
          if (!follows) return true;
          const run = journal.locate();
          // A run that is gone or no longer busy ends the stream, and so does a closing event,
          // even while the record still says busy. The last event may be undefined, so it is
          // tested first.
          return !run || !isRunBusy(run.shown.status) || (last !== undefined && endsStream(last));
        },
      });
    })
    .post("/agent-workspace/confirmations/:id", async (context) => {
      const user = context.var.userId;
      const { decision } = await readBody(context, confirmationDecision);
      // Confirmation ids are strings, so this one skips idParam.
      return context.json(show(user, decide(user, context.req.param("id"), decision).thread));
    });
}

export const agentAdministration = (backend: Backend) =>
  new Hono<SignedIn>().get("/harness/admin/audit-health", (context) => context.json(auditHealth(backend)));
