/*
 * Offers the connection and the two automations to the signed-in user over HTTP. The handlers take
 * the user from the session context, check a body against its schema where they read one, and
 * leave the rules to the connection and the automations. Connecting takes three calls in order,
 * setup start, authorisation start and authorisation complete, and the user has to confirm on the
 * page behind the returned address after each of the first two.
 */
import type { FeishuModuleSelection } from "common/connectors";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { readBody, type SignedIn } from "../../core/http";
import { CALENDAR, createAutomation, TASKS } from "./automations";
import { createConnection } from "./connection";
import { FEISHU_MODULES } from "./modules";

const moduleIds = FEISHU_MODULES.map(({ id }) => id);
/**
 * An id outside the list is refused with this message. An empty list is valid and closes every
 * module.
 */
const selection = z.object({ enabled: z.array(z.enum(moduleIds, "没有这个飞书同步模块")) });

/**
 * Just the listed numbers pass: an interval of 30 is accepted and 45 is refused. `partial` lets a
 * client send one setting alone, such as `enabled`.
 */
const calendarSettings = z
  .object({
    enabled: z.boolean(),
    interval_minutes: z.literal([15, 30, 60, 180, 1440], "不支持这个同步频率"),
    past_days: z.literal([0, 7, 14, 30], "不支持这个同步范围"),
    future_days: z.literal([7, 30, 90, 180], "不支持这个同步范围"),
  })
  .partial();

/**
 * Unlike the calendar, tasks take any whole number of minutes from 1 up to 1440, which is one day.
 */
const taskSettings = z
  .object({
    enabled: z.boolean(),
    interval_minutes: z.int().min(1).max(1440),
    include_completed: z.boolean(),
  })
  .partial();

export function feishu(backend: Backend) {
  const connection = createConnection(backend);
  const calendar = createAutomation(backend, CALENDAR);
  const tasks = createAutomation(backend, TASKS);

  return new Hono<SignedIn>()
    .get("/feishu/cli/status", (context) => context.json(connection.status(context.var.userId)))
    .post("/feishu/cli/setup/start", async (context) =>
      context.json({ verification_url: await connection.startSetup(context.var.userId) }),
    )
    .post("/feishu/cli/auth/start", async (context) =>
      context.json({ verification_url: await connection.startAuthorisation(context.var.userId) }),
    )
    .post("/feishu/cli/auth/complete", async (context) =>
      context.json({ name: await connection.completeAuthorisation(context.var.userId) }),
    )
    .get("/feishu/cli/modules", (context) => {
      const enabled = connection.modulesOf(context.var.userId);
      return context.json({ modules: FEISHU_MODULES, enabled } satisfies FeishuModuleSelection);
    })
    .put("/feishu/cli/modules", async (context) => {
      const { enabled } = await readBody(context, selection);
      // Answers with the list as it was stored, without repeated ids, and not with the list as it
      // was sent.
      return context.json({ enabled: connection.saveModules(context.var.userId, enabled) });
    })
    .get("/feishu/automation/calendar", (context) => context.json(calendar.read(context.var.userId)))
    .put("/feishu/automation/calendar", async (context) =>
      context.json(calendar.save(context.var.userId, await readBody(context, calendarSettings))),
    )
    .post("/feishu/automation/calendar/sync", async (context) =>
      context.json(await calendar.syncNow(context.var.userId)),
    )
    .get("/feishu/automation/tasks", (context) => context.json(tasks.read(context.var.userId)))
    .put("/feishu/automation/tasks", async (context) =>
      context.json(tasks.save(context.var.userId, await readBody(context, taskSettings))),
    )
    .post("/feishu/automation/tasks/sync", async (context) =>
      context.json(await tasks.syncNow(context.var.userId)),
    );
}
