import { DEFAULT_MAX_TOKENS, validatePlatformApiBase } from "common/ai-profiles";
import { z } from "zod";

const NAME_AND_MODEL = "请填写连接名称并选择或输入模型。";
const TEMPERATURE = "温度须在 0 到 2 之间";
const TOKENS = "最大输出 Token 须是 100 到 32000 之间的整数";

const apiBase = z
  .string()
  .max(2000)
  .transform((text, context) => {
    const { value, error } = validatePlatformApiBase(text);
    if (error) context.addIssue(error);
    return value;
  });

export const addressAndKey = z.object({
  profile_id: z.string().nullish(),
  provider_id: z.string().max(40).default("custom"),
  api_base: apiBase,
  api_key: z
    .string()
    .trim()
    .regex(/^[ -~]{0,4000}$/, "API Key 含有无效字符，请重新粘贴")
    .optional(),
});

export const connectionBody = addressAndKey.extend({
  model: z.string().trim().min(1, NAME_AND_MODEL).max(200, "模型 ID 最多 200 个字符"),
  temperature: z.number(TEMPERATURE).min(0, TEMPERATURE).max(2, TEMPERATURE).default(0.7),
  max_tokens: z.int(TOKENS).min(100, TOKENS).max(32_000, TOKENS).default(DEFAULT_MAX_TOKENS),
});

export const profileBody = connectionBody.extend({
  name: z.string().trim().min(1, NAME_AND_MODEL).max(80, "连接名称最多 80 个字符"),
  system_prompt: z.string().max(20_000, "系统提示词最多 20000 个字符").default(""),
  enabled: z.boolean().default(true),
});

export const rewriteBody = z.object({
  text: z.string().min(1, "没有可整理的文字").max(100_000, "文字太长，请分段整理"),
  instruction: z.string().max(2000).default(""),
});
