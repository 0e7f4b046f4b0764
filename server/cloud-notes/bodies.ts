/*
 * Checks and tidies the request bodies for cloud notes, their links, notebooks and groups. The
 * note schemas grow out of one snapshot shape: its fields become optional, then an expected
 * revision or a link target is added.
 */
import type { CloudNoteLinkTarget, CloudNoteSnapshot } from "common/cloud-notes";
import { isDay } from "common/days";
import { z } from "zod";

const name = (what: string) => z.string().trim().max(100, `${what}名称不能超过 100 个字`);
/**
 * Trimming comes first, so a name of nothing but spaces fails here, while `name` alone accepts an
 * empty one.
 */
const givenName = (what: string) => name(what).min(1, `请填写${what}名称`);

/**
 * Blanks and repeats go after trimming: " a", "a" and "" leave just "a". The limit counts the
 * names as sent.
 */
const tags = z
  .array(name("标签"))
  .max(100, "一篇笔记最多有 100 个标签")
  .transform((names) => [...new Set(names.filter(Boolean))]);

const snapshot = z.object({
  title: z.string().max(2000, "标题不能超过 2000 个字"),
  content: z.string(),
  content_html: z
    .string()
    .nullable()
    .transform((html) => html ?? ""),
  notebook: name("笔记本"),
  tags,
}) satisfies z.ZodType<CloudNoteSnapshot>;

export const noteFields = snapshot.partial();

export const noteChange = noteFields.extend({ expected_revision: z.int().nullish() });

export const dailyNote = z.object({ date: z.string().refine(isDay, "日期无效").optional() });

export const linkTarget = z.object({
  type: z.enum(["todo", "event"]),
  target_id: z.int(),
}) satisfies z.ZodType<CloudNoteLinkTarget>;
export const linkedNote = noteFields.extend(linkTarget.shape);

export const newNotebook = z.object({ name: givenName("笔记本"), group_id: z.int().nullish() });
export const groupName = z.object({ name: givenName("分组") });

/**
 * A missing `group_id` becomes null and missing `groups` an empty list.
 */
export const notebookOrder = z.object({
  notebooks: z.array(z.object({ id: z.int(), group_id: z.int().nullable().default(null) })),
  groups: z.array(z.object({ id: z.int() })).default([]),
});
