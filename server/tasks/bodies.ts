import { isDay } from "common/days";
import { RECORD_COLORS } from "common/record-colors";
import { TITLE_LIMIT } from "common/tasks";
import { z } from "zod";
import type { TodoPatch } from "./records";

const day = z
  .string()
  .refine((text) => text === "" || isDay(text), "日期格式有误")
  .nullable();
const time = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, "时间格式有误")
  .nullable();
const text = z.string().nullable();
const line = z.string().max(10_000, "内容过长，请精简后重试").nullable();
const level = z.enum(["high", "low"]);
const id = z.int().nullable();

type SetByServer = "completed_at" | "repeat_index" | "created_at" | "updated_at";

/** What a client may set. Values are kept exactly as they come: the client compares them to see what was applied. */
const todoFields = z.object({
  title: z.string().regex(/\S/, "任务标题不能为空").max(TITLE_LIMIT, `任务标题最多 ${TITLE_LIMIT} 个字`),
  description: text,
  local_description: text,
  priority: z.enum(["high", "medium", "low", "none"]),
  importance: level,
  urgency: level,
  start_date: day,
  start_time: time,
  due_date: day,
  due_time: time,
  completed: z.boolean(),
  abandoned: z.boolean(),
  pinned: z.boolean(),
  list_id: id,
  section_id: id,
  parent_id: id,
  sort_order: z.number(),
  repeat_rule: z.enum(["", "daily", "weekdays", "weekly", "biweekly", "monthly", "yearly"]).nullable(),
  repeat_end_date: day,
  repeat_limit: z.number().nullable(),
  repeat_from_completion: z.boolean(),
  reminder_time: line,
  reminder: line,
  location_name: line,
  location_lat: z.number().nullable(),
  location_lng: z.number().nullable(),
  location_radius: z.number().nullable(),
  location_trigger: line,
  tags: line,
  assignee_id: id,
}) satisfies z.ZodType<Required<Omit<TodoPatch, SetByServer>>>;

export const todoPatch = todoFields.partial();

export const newTodo = todoPatch.required({ title: true });

export const todoChange = todoPatch.extend({
  expected_revision: z.number().nullish(),
  repeat_scope: z.enum(["single", "series"]).optional(),
});

const ids = z.array(z.number());

export const batch = z.discriminatedUnion("action", [
  z.object({ action: z.literal("complete"), ids }),
  z.object({ action: z.literal("delete"), ids }),
  z.object({ action: z.literal("move"), ids, list_id: id }),
  z.object({ action: z.literal("setDate"), ids, due_date: day }),
  z.object({ action: z.literal("setSection"), ids, section_id: id }),
]);

export const order = z.object({ items: z.array(z.object({ id: z.number() })) });

const nameOf = (thing: string) =>
  z.string().regex(/\S/, `${thing}名称不能为空`).max(200, `${thing}名称最多 200 个字`);
const color = z.string().max(50);

export const newList = z.object({
  name: nameOf("清单"),
  color: color.default(RECORD_COLORS[0]),
  folder_id: id.default(null),
});
export const listPatch = z
  .object({ name: nameOf("清单"), color, folder_id: id, sort_order: z.number() })
  .partial();
export const newMember = z.object({
  account: z.string(),
  role: z.enum(["editor", "viewer"]).default("editor"),
});

export const newFolder = z.object({ name: nameOf("文件夹") });
export const folderPatch = newFolder.extend({ sort_order: z.number() }).partial();

export const newSection = z.object({ name: nameOf("分区") });
export const sectionPatch = newSection.extend({ sort_order: z.number() }).partial();
