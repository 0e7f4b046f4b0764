/*
 * Fills a user's calendar with sample events through one POST route, which checks the body and
 * then creates all events in a single transaction.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createEvents } from "./events";

/** Events spread evenly from one moment to another, each an hour long. */
const samples = z.object({
  user: z.int(),
  events: z.int(),
  from: z.coerce.date(),
  until: z.coerce.date(),
  repeat_rule: z.enum(["weekly", "monthly", "yearly"]).nullable().default(null),
});

export const calendarLevers = (backend: Backend) =>
  new Hono().post("/events", async (context) => {
    const { user, events, from, until, repeat_rule } = await readBody(context, samples);
    const { create } = createEvents(backend);
    backend.data.transaction(() => {
      for (let count = 0; count < events; count++) {
        // Five events from the 1st to the 11th fall two days apart, on the 1st, 3rd, 5th, 7th and
        // 9th; `until` itself is not reached.
        const start = new Date(+from + ((+until - +from) * count) / events);
        // Replaces the time of day by hours from 8 to 19 on the local clock, starting over after
        // twelve events.
        start.setHours(8 + (count % 12), 0, 0, 0);
        create(user, { title: `日程 ${count + 1}`, start_time: start.toISOString(), repeat_rule });
      }
    });
    return context.json({ ok: true });
  });
