/*
 * Offers one route that fills a user's calendar as if Feishu had been synchronised: it saves the
 * automation's switch, then creates the given events with the marks of `FROM_FEISHU`.
 */
import { Hono } from "hono";
import { z } from "zod";
import { createEvents } from "../calendar";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { CALENDAR, createAutomation } from "./feishu/automations";
import { FROM_FEISHU } from "./feishu/calendar-sync";

/**
 * A body with `user` alone switches the synchronisation on and adds no events.
 */
const outsideEvents = z.object({
  user: z.int(),
  /** Whether the user has switched the synchronisation on. */
  enabled: z.boolean().default(true),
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

/** Events as a synchronisation leaves them, without the steps of connecting. */
export function connectorLevers(backend: Backend) {
  const automation = createAutomation(backend, CALENDAR);
  const { create } = createEvents(backend);
  return new Hono().post("/outside-events", async (context) => {
    const { user, enabled, events } = await readBody(context, outsideEvents);
    automation.save(user, { enabled });
    // `FROM_FEISHU` is spread last, so its fields win over those of the event.
    const add = () => events.map((event) => create(user, { ...event, ...FROM_FEISHU }));
    // One transaction for the whole list, and the created events are the answer.
    return context.json(backend.data.transaction(add));
  });
}
