import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createFollowups } from "./followups";

const followup = z.object({
  user: z.int(),
  title: z.string(),
  note: z.string().optional(),
  /** Without it the follow-up is due at once. */
  due_at: z.iso.datetime({ offset: true }).optional(),
});

export function agentLevers(backend: Backend) {
  const followups = createFollowups(backend);
  return new Hono().post("/followups", async (context) => {
    const { user, due_at, ...texts } = await readBody(context, followup);
    const due = due_at ? new Date(due_at) : backend.clock.now();
    return context.json(followups.add(user, { ...texts, due_at: due.toISOString() }));
  });
}
