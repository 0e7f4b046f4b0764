/*
 * Serves a user's own usage settings, events and report, and separately the report on all users.
 * Bodies and queries are checked against the schemas, and whose data is read or written comes from
 * the session, not from the body. The report routes turn the query into days on the clocks of the
 * asked zone and leave the counting to the report functions.
 */
import { USAGE_PERIODS } from "common/usage";
import { type Context, Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { checkInput, readBody, type SignedIn } from "../core/http";
import { createUsage } from "./history";
import { periodOf } from "./periodOf";
import { aggregateReport, personalReport } from "./report";

/**
 * Moments are rewritten with milliseconds because the tallies sort them as text: "50.500Z" would
 * come before "50Z", though it is later. A duration belongs to "active" and to nothing else.
 */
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
/**
 * A query holds text, so the periods are matched as strings and only then made numbers.
 */
const reportQuery = z.object({
  days: z.enum(USAGE_PERIODS.map(String), "分析周期只能是 7、30 或 90 天").transform(Number),
  time_zone: z.string("请提供时区").max(100),
});

function askedPeriod({ clock }: Backend, context: Context) {
  const { days, time_zone } = checkInput(reportQuery, context.req.query());
  return periodOf(days, time_zone, clock.now());
}

export function usage(backend: Backend) {
  const { settingsOf, choose, keep, clear, historyOf } = createUsage(backend);

  return new Hono<SignedIn>()
    .get("/usage/settings", (context) => context.json(settingsOf(context.var.userId)))
    .put("/usage/settings", async (context) =>
      context.json(choose(context.var.userId, await readBody(context, choice))),
    )
    .post("/usage/events", async (context) => {
      // `user_id` is compared but does not decide whose history is written. A batch that does not
      // fit is dropped with a normal answer, not an error.
      const { user_id, generation, events } = await readBody(context, batch);
      const user = context.var.userId;
      const settings = settingsOf(user);
      // A client that is behind learns the present settings from the answer.
      if (user_id === user && settings.enabled && generation === settings.generation) keep(user, events);
      return context.json({ settings: { enabled: settings.enabled, generation: settings.generation } });
    })
    .get("/usage/insights", (context) =>
      context.json(personalReport(historyOf(context.var.userId), askedPeriod(backend, context))),
    )
    .delete("/usage/events", (context) => context.json(clear(context.var.userId)));
}

export function usageOfAll(backend: Backend) {
  const { settingsOf, historyOf, users } = createUsage(backend);
  return new Hono<SignedIn>().get("/usage/admin/insights", (context) => {
    // Counts those who record now, with or without events; the histories of users who have stopped
    // are still in the report.
    const recording = users().filter((user) => settingsOf(user).enabled).length;
    return context.json(aggregateReport(users().map(historyOf), recording, askedPeriod(backend, context)));
  });
}
