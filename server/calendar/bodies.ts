/*
 * Checks the bodies of calendar requests and turns their times into UTC ISO texts. One object of
 * field rules, held by `satisfies` to the shared event shape, is the base of the patch, change and
 * creation schemas, so a rule altered there reaches all three.
 */
import { type CalendarEvent, TITLE_LIMIT } from "common/tasks";
import { parseISO } from "date-fns";
import { z } from "zod";

/** A text without a zone is a time on this clock. The agent, which writes such, is heard within `onUsersClock`. */
const instant = z
  .string()
  .refine((text) => !Number.isNaN(parseISO(text).getTime()), "日程时间格式有误")
  .transform((text) => parseISO(text).toISOString());
const level = z.enum(["high", "low"]);

/**
 * Keys missing from `fields` are stripped by zod, so a client that sends a whole event back cannot
 * set these.
 */
type SetByServer = "id" | "revision" | "external_source" | "created_at" | "updated_at";

const fields = z.object({
  title: z.string().regex(/\S/, "日程标题不能为空").max(TITLE_LIMIT, `日程标题最多 ${TITLE_LIMIT} 个字`),
  description: z.string().nullable(),
  start_time: instant,
  end_time: instant.nullable(),
  all_day: z.boolean(),
  color: z.string().max(50),
  completed: z.boolean(),
  importance: level,
  urgency: level,
  repeat_rule: z.enum(["", "daily", "weekdays", "weekly", "biweekly", "monthly", "yearly"]).nullable(),
}) satisfies z.ZodType<Omit<CalendarEvent, SetByServer>>;

export const eventPatch = fields.partial();
export const eventChange = eventPatch.extend({ expected_revision: z.int().nullish() });
export const newEvent = eventPatch.required({ title: true, start_time: true });
