import { parseISO } from "date-fns";
import { Hono } from "hono";
import { z } from "zod";
import { createNoteLinks } from "../cloud-notes/links";
import type { Backend } from "../core/backend";
import { idParam, notFound, Refusal, readBody, type SignedIn } from "../core/http";
import { createEvents } from "./events";

/** A text without a zone is the time on the user's clock: the backend runs where its user lives. */
const instant = z
  .string()
  .refine((text) => !Number.isNaN(parseISO(text).getTime()), "日程时间格式有误")
  .transform((text) => parseISO(text).toISOString());
const level = z.enum(["high", "low"]);

const fields = z.object({
  title: z.string().regex(/\S/, "日程标题不能为空").max(10_000, "日程标题最多 10000 个字"),
  description: z.string().nullable(),
  start_time: instant,
  end_time: instant.nullable(),
  all_day: z.boolean(),
  color: z.string().max(50),
  completed: z.boolean(),
  importance: level,
  urgency: level,
  repeat_rule: z.enum(["", "daily", "weekdays", "weekly", "biweekly", "monthly", "yearly"]).nullable(),
});
const patchSchema = fields.partial();
const newEvent = patchSchema.required({ title: true, start_time: true });

const EMPTY = {
  description: null,
  end_time: null,
  all_day: false,
  color: "#3b82f6",
  completed: false,
  importance: "low",
  urgency: "low",
  repeat_rule: null,
  external_source: null,
} as const;

export function calendarEvents(backend: Backend) {
  const { data } = backend;
  const { events, list, create, change } = createEvents(backend);
  const noteLinks = createNoteLinks(backend);

  function find(user: number, id: number) {
    const event = events.get(user, id);
    if (!event) throw notFound("日程不存在或已被删除");
    return event;
  }

  function refuseOutside(user: number, id: number) {
    if (find(user, id).external_source) throw new Refusal(403, "订阅日历的日程只能查看，请在原日历中修改");
  }

  return new Hono<SignedIn>()
    .get("/calendar-events", (context) => {
      const { start, end } = context.req.query();
      const moment = (text: string | undefined) => (text ? parseISO(text).getTime() || undefined : undefined);
      return context.json(list(context.var.userId, moment(start), moment(end)));
    })
    .post("/calendar-events", async (context) =>
      context.json(create(context.var.userId, { ...EMPTY, ...(await readBody(context, newEvent)) })),
    )
    .get("/calendar-events/:id", (context) => context.json(find(context.var.userId, idParam(context))))
    .put("/calendar-events/:id", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const patch = await readBody(context, patchSchema);
      refuseOutside(user, id);
      return context.json(change(user, id, patch));
    })
    .delete("/calendar-events/:id", (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      data.transaction(() => {
        refuseOutside(user, id);
        events.remove(user, id);
        noteLinks.forget("event", id);
      });
      return context.json({});
    });
}
