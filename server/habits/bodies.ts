import { isDay } from "common/days";
import { HABIT_LIMITS, type HabitFields } from "common/habits";
import { z } from "zod";

const TARGET = "目标次数须是 1 到 100 之间的整数";
const COUNT = "次数须是不小于 0 的整数";

const fields = z.object({
  name: z
    .string("请填写习惯名称")
    .trim()
    .min(1, "请填写习惯名称")
    .max(HABIT_LIMITS.name, `习惯名称最多 ${HABIT_LIMITS.name} 个字符`),
  icon: z.string().min(1).max(16),
  color: z.string().regex(/^#[0-9a-f]{6}$/i, "颜色格式有误"),
  frequency: z.string().regex(/^(daily|weekdays|weekly|custom:[0-6](,[0-6]){0,6})$/, "请选择重复频率"),
  target_count: z.int(TARGET).min(1, TARGET).max(100, TARGET),
  description: z
    .string()
    .trim()
    .max(HABIT_LIMITS.description, `行动说明最多 ${HABIT_LIMITS.description} 个字符`)
    .nullable(),
}) satisfies z.ZodType<HabitFields>;

export const newHabit = fields.partial().extend({ name: fields.shape.name });
export const habitChange = fields
  .extend({ archived: z.boolean() })
  .partial()
  .extend({ expected_revision: z.int().nullish() });

export const checkIn = z.object({
  date: z.string().refine(isDay, "日期格式有误").optional(),
  count: z.int(COUNT).min(0, COUNT).max(1_000_000, "次数过大").optional(),
  shown: z.union([z.int(), z.boolean()]).optional(),
});
export type CheckIn = z.infer<typeof checkIn>;
