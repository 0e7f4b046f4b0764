import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createFollowups } from "./followups";
import { addSampleThreads } from "./samples";

const followup = z.object({
  user: z.int(),
  title: z.string(),
  note: z.string().optional(),
  /** Without it the follow-up is due at once. */
  due_at: z.iso.datetime({ offset: true }).optional(),
});
const samples = z.object({
  user: z.int(),
  threads: z.int().min(1).max(10_000).default(1),
  turns: z.int().min(0).max(1000).default(2),
});

export function agentLevers(backend: Backend) {
  const followups = createFollowups(backend);
  return new Hono()
    .post("/followups", async (context) => {
      const { user, due_at, ...texts } = await readBody(context, followup);
      const due = due_at ? new Date(due_at) : backend.clock.now();
      return context.json(followups.add(user, { ...texts, due_at: due.toISOString() }));
    })
    .post("/agent-threads", async (context) => {
      const { user, ...size } = await readBody(context, samples);
      return context.json({ ids: addSampleThreads(backend, user, size) });
    });
}
