import { KNOWLEDGE_LIMITS } from "common/knowledge";
import { BASE_LIMITS } from "common/knowledge-bases";
import { z } from "zod";

const filled = (what: string) => z.string().regex(/\S/, `${what}不能为空`);
const named = (what: string, length: number) =>
  z.string().trim().min(1, `${what}不能为空`).max(length, `${what}不能超过 ${length} 个字`);
const upTo = (what: string, length: number) => z.string().max(length, `${what}不能超过 ${length} 个字`);

export const title = named("标题", KNOWLEDGE_LIMITS.title);
export const folder = upTo("目录", KNOWLEDGE_LIMITS.folder);
export const content = filled("正文").max(KNOWLEDGE_LIMITS.text, "正文不能超过 200 万字");
const expected_revision = z.int();

export const parseBody = z.object({ input: filled("粘贴的内容") });
export const sourceBody = z.object({ title, content, source_url: upTo("链接", 4000).trim().optional() });
export const sourceChange = z.object({
  expected_revision,
  content: content.optional(),
  draft_title: upTo("标题", KNOWLEDGE_LIMITS.title).default(""),
  draft_content: content.optional(),
  expected_draft_revision: z.int().default(0),
});
export const extractBody = z.object({ use_draft: z.boolean().default(false) });

export const cardChange = z.object({
  expected_revision,
  target_base_id: z.int().nullable().optional(),
  title: title.optional(),
  content: content.optional(),
});
export const prepareBody = z.object({
  expected_revision,
  target_base_id: z.int("请先选择知识库"),
  mode: z.enum(["auto", "create", "update"]).default("auto"),
  page_id: z.int().nullish(),
});
export const dismissBody = z.object({ expected_revision });
export const approveBody = z.object({ expected_revision, expected_plan_version: z.int() });
export const planChange = approveBody.extend({ title, content, folder: folder.default("") });

export const trashBody = z.object({ restore: z.boolean().default(false) });
const ids = z.array(z.int()).default([]);
export const selectionBody = z
  .object({ source_ids: ids, candidate_ids: ids, job_ids: ids })
  .refine((selection) => Object.values(selection).flat().length <= 500, "每次最多删除 500 项");

const baseName = named("知识库名称", BASE_LIMITS.name);
const description = upTo("用途与范围", BASE_LIMITS.description);
export const baseBody = z.object({ name: baseName, description: description.default("") });
export const baseChange = z.object({
  expected_revision,
  name: baseName.optional(),
  description: description.optional(),
  rules: upTo("整理策略", BASE_LIMITS.rules).optional(),
});
export const directoryBody = z.object({ path: folder, chapter_zero: z.boolean().default(false) });
export const orderBody = z.object({ parent: z.string().default(""), ordered_ids: z.array(z.int()) });
export const chapterStartBody = z.object({ start: z.literal([0, 1]) });

export const pageBody = z.object({
  title,
  // Two directory names and the sign between them.
  folder: upTo("目录", 241).optional(),
  content: z.string().nullish(),
  content_html: z.string().nullish(),
});
export const pageChange = pageBody.extend({ expected_revision });
export const starBody = z.object({ starred: z.boolean() });
export const restoreBody = z.object({ expected_revision, version: z.int() });
export const verifyBody = z.object({ expected_page_revision: z.int(), expected_source_revision: z.int() });
