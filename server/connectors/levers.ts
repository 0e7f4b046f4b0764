import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createFeishuCalendar } from "../outside/feishu-calendar";

const outsideEvents = z.object({
  user: z.int(),
  /** Whether the user has switched the synchronisation on. */
  enabled: z.boolean().default(true),
  source: z.string().optional(),
  events: z
    .array(
      z.object({
        title: z.string(),
        start_time: z.iso.datetime({ offset: true }),
        end_time: z.iso.datetime({ offset: true }).nullable().optional(),
        description: z.string().nullable().optional(),
        all_day: z.boolean().optional(),
      }),
    )
    .default([]),
});

export function connectorLevers(backend: Backend) {
  const calendar = createFeishuCalendar(backend);
  return new Hono().post("/outside-events", async (context) => {
    const { user, enabled, events, source } = await readBody(context, outsideEvents);
    calendar.enable(user, enabled);
    return context.json(calendar.receive(user, events, source));
  });
}
