import { isValid, parse } from "date-fns";
import { z } from "zod";

const tags = z.array(z.string()).optional();

export const newNote = z.object({
  content: z.string(),
  tags,
  is_daily: z.boolean().optional(),
  daily_date: z.iso.date("日期格式有误").nullish(),
});

export const noteChange = z.object({
  content: z.string().optional(),
  tags,
  created_at: z
    .string()
    .transform((text) => text.replace("T", " ").slice(0, 16))
    .refine((text) => isValid(parse(text, "yyyy-MM-dd HH:mm", new Date())), "记录时间格式有误")
    .transform((text) => `${text}:00`)
    .optional(),
  expected_revision: z.number().nullish(),
});
