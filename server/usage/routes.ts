import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import { createUsage } from "./history";

const event = z
  .object({
    id: z.string().min(1).max(100),
    module: z.string().min(1).max(50),
    action: z.enum(["view", "active", "click"]),
    occurred_at: z.iso.datetime().transform((text) => new Date(text).toISOString()),
    duration_seconds: z.int().min(1).max(15).optional(),
  })
  .refine(({ action, duration_seconds }) => (action === "active") === (duration_seconds !== undefined));
const batch = z.object({ user_id: z.int(), generation: z.int(), events: z.array(event).min(1).max(50) });
const choice = z.object({ enabled: z.boolean() });

export function usage(backend: Backend) {
  const { settingsOf, choose, keep, clear } = createUsage(backend);

  return new Hono<SignedIn>()
    .get("/usage/settings", (context) => context.json(settingsOf(context.var.userId)))
    .put("/usage/settings", async (context) =>
      context.json(choose(context.var.userId, await readBody(context, choice))),
    )
    .post("/usage/events", async (context) => {
      const { user_id, generation, events } = await readBody(context, batch);
      const user = context.var.userId;
      const settings = settingsOf(user);
      // A client that is behind learns the present settings from the answer.
      if (user_id === user && settings.enabled && generation === settings.generation) keep(user, events);
      return context.json({ settings: { enabled: settings.enabled, generation: settings.generation } });
    })
    .delete("/usage/events", (context) => context.json(clear(context.var.userId)));
}
