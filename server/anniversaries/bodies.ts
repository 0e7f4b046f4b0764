import { ANNIVERSARY_LIMITS, type Anniversary } from "common/anniversaries";
import { isDay } from "common/days";
import { z } from "zod";

const flag = z
  .union([z.literal([0, 1]), z.boolean()])
  .transform((value): 0 | 1 => (Number(value) === 1 ? 1 : 0));
const day = z.string().refine(isDay, "日期有误，请重新选择");
const lunarPart = z.int().nullable();

const fields = z.object({
  title: z
    .string()
    .regex(/\S/, "纪念日名称不能为空")
    .max(ANNIVERSARY_LIMITS.title, `纪念日名称最多 ${ANNIVERSARY_LIMITS.title} 个字`),
  date: day,
  calendar_type: z.enum(["solar", "lunar"]),
  lunar_year: lunarPart,
  lunar_month: lunarPart,
  lunar_day: lunarPart,
  lunar_is_leap: flag,
  category: z.enum(["birthday", "relationship", "life", "other"]),
  repeat_yearly: flag,
  reminder_days: z.literal([-1, 0, 1, 3, 7]),
  pinned: flag,
  note: z.string().max(ANNIVERSARY_LIMITS.note, `备注最多 ${ANNIVERSARY_LIMITS.note} 个字`),
}) satisfies z.ZodType<Omit<Anniversary, "id" | "revision">>;

const anniversaryPatch = fields.partial();
export const anniversaryChange = anniversaryPatch.extend({ expected_revision: z.int().nullish() });
export const newAnniversary = anniversaryPatch.required({ title: true, date: true });
export const reminderCheck = z.object({ today: day });
