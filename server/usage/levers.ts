/*
 * Fills a user's history with invented days of steady work. `busyDay` makes the events of one day,
 * and the route passes them to the same `keep` and `keepOperation` that store real use, so
 * grouping by hour and retention apply here too.
 */
import { DAY_MS } from "common/days";
import type { UsageEvent } from "common/usage";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createUsage } from "./history";
import type { Module } from "./modules";

const MODULES: Module[] = ["todos", "notes", "todos", "agent", "cloud-notes", "todos", "mail", "calendar"];
const STEP_MS = 15_000;

/** Eight hours without a break: another module every two minutes, a click every quarter of a minute. */
function busyDay(end: number): UsageEvent[] {
  // 1920 steps of 15 seconds, each giving two events.
  const steps = (8 * 3_600_000) / STEP_MS;
  return Array.from({ length: steps }, (_, step): UsageEvent[] => {
    const occurred_at = new Date(end - (steps - step) * STEP_MS).toISOString();
    // Eight steps, or two minutes, stay with one module. The first of them is a "view", the other
    // seven are clicks.
    const module = MODULES[Math.floor(step / 8) % MODULES.length] ?? "";
    return [
      { id: `${occurred_at} input`, module, occurred_at, action: step % 8 ? "click" : "view" },
      { id: `${occurred_at} active`, module, occurred_at, action: "active", duration_seconds: 15 },
    ];
  }).flat();
}

/** So many busy days, the last one ending now. */
export const usageLevers = (backend: Backend) =>
  new Hono().post("/usage", async (context) => {
    const { user, days } = await readBody(context, z.object({ user: z.int(), days: z.int().max(90) }));
    const { keep, keepOperation } = createUsage(backend);
    backend.data.transaction(() => {
      // The oldest day comes first, and with `ago` at 0 the last one ends now.
      for (let ago = days - 1; ago >= 0; ago--) {
        const events = busyDay(backend.clock.now().getTime() - ago * DAY_MS);
        keep(user, events);
        // 48 events are 24 steps, so a write is counted every six minutes, 80 a day.
        for (const { module, occurred_at } of events.filter((_, index) => index % 48 === 0)) {
          keepOperation(user, module as Module, Date.parse(occurred_at));
        }
      }
    });
    return context.json({ ok: true });
  });
