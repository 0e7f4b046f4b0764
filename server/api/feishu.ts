import { Hono } from "hono";
import type { Backend } from "../backend";
import type { SignedIn } from "../http";
import { openFeishuCalendar } from "../outside/feishu-calendar";

export function feishu(backend: Backend) {
  const calendar = openFeishuCalendar(backend);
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
