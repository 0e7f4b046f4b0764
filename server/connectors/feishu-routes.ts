import { Hono } from "hono";
import type { Backend } from "../core/backend";
import type { SignedIn } from "../core/http";
import { createFeishuCalendar } from "../outside/feishu-calendar";

export function feishu(backend: Backend) {
  const calendar = createFeishuCalendar(backend);
  return new Hono<SignedIn>().get("/feishu/automation/calendar", (context) =>
    context.json({
      enabled: calendar.isEnabled(context.var.userId),
      interval_minutes: 30,
      past_days: 7,
      future_days: 30,
      status: {},
    }),
  );
}
