/*
 * Zod schemas that turn raw JSON bodies and query strings into checked, typed input, with Chinese
 * messages for mistakes a user can make. Many of them also transform: names and hosts are trimmed,
 * flags become booleans or 0 and 1, recipient text becomes a list of parsed addresses. Callers
 * therefore work with the output type, which can differ from what was sent. Query values arrive as
 * strings, so they have their own digit pieces, apart from those for JSON.
 */
import { MAIL_CATEGORY_KEYS, type MailRule, TRANSLATION_TARGETS } from "common/mail";
import { z } from "zod";
import { replaces } from "../keepForeignText";
import { isAddress, parseAddresses } from "../mime/addresses";

const required = (what: string, most = 200) =>
  z.string(`请填写${what}`).trim().min(1, `请填写${what}`).max(most, `${what}过长`);

/**
 * For JSON bodies. The strings "0" and "1" fail here, which matters because Boolean("0") would be
 * true.
 */
const flag = z.union([z.boolean(), z.literal([0, 1])]).transform(Boolean);
const port = z
  .int("端口应为 1 到 65535 之间的整数")
  .min(1, "端口应为 1 到 65535 之间的整数")
  .max(65_535, "端口应为 1 到 65535 之间的整数");

export const newAccount = z.object({
  provider: z.string().max(40).default("custom"),
  email: z.string().trim().refine(isAddress, "请输入有效的邮箱地址"),
  display_name: z.string().trim().max(100).default(""),
  username: z.string().trim().max(254).default(""),
  password: z.string().min(1, "请填写授权码").max(1000, "授权码过长"),
  imap_host: required("IMAP 服务器"),
  imap_port: port,
  smtp_host: required("SMTP 服务器"),
  smtp_port: port,
  color: z
    .string()
    .regex(/^(#[\da-f]{3,8})?$/i)
    .default(""),
});

/**
 * Fifteen digits stay below Number.MAX_SAFE_INTEGER, so the conversion is exact. Signs, decimals
 * and an empty string fail.
 */
const number = z
  .string()
  .regex(/^\d{1,15}$/)
  .transform(Number);
const bit = z.enum(["0", "1"]).transform(Number);

/**
 * A filter left out stays undefined, which differs from 0. Too high a limit is lowered, not
 * refused: limit=9000 gives 500, while limit=many fails.
 */
export const emailQuery = z
  .object({
    limit: number.transform((limit) => Math.min(limit, 500)),
    offset: number,
    account_id: number,
    category: z.string(),
    is_read: bit,
    is_starred: bit,
    has_attachment: bit,
    priority_min: number,
    date_from: z.iso.date(),
    aggregate_rule_id: number,
    search: z.string().transform((text) => text.trim().slice(0, 200)),
  })
  .partial();

export const readMark = z.object({ read: flag });
export const starMark = z.object({ starred: flag });
export const replyDraft = z.object({ content: z.string().max(200_000, "回复内容过长"), replaces });
export const pictureRequest = z.object({ token: z.string().max(100) });

const recipients = z
  .string()
  .max(10_000, "收件人过多")
  .transform(parseAddresses)
  .superRefine((list, context) => {
    // Names the first bad address only. An empty list passes, so `cc` may be blank; `to` adds its
    // own check for that.
    const wrong = list.find(({ address }) => !isAddress(address));
    if (wrong) context.addIssue({ code: "custom", message: `邮箱地址有误：${wrong.address}` });
  });

export const outgoingEmail = z.object({
  account_id: z.coerce.number("请选择发件邮箱"),
  to: recipients.refine((list) => list.length > 0, "请填写收件人"),
  cc: recipients.optional(),
  subject: z.string().max(2000, "主题过长").default(""),
  body: z.string().default(""),
  source_email_id: z.int().optional(),
});

export const replyRequest = z.object({
  tone: z.enum(["professional", "friendly", "brief", "detailed"]).default("professional"),
});
export const translationRequest = z.object({
  target_language: z.enum(TRANSLATION_TARGETS).default("auto"),
});

/**
 * A switch left out stays absent in the output instead of turning into false.
 */
export const aiSwitches = z
  .object({ auto_classify: flag, auto_summarize: flag, auto_reply_enabled: flag })
  .partial();

export const newAggregateRule = z.object({
  name: required("聚合名称", 500),
  match_type: z.enum(["sender", "subject"]),
  match_value: required("发件人邮箱或主题关键词", 500),
});

const isCategory = (text: string) => MAIL_CATEGORY_KEYS.some((key) => key === text);

/**
 * Two fields change meaning with the choice beside them: `condition_value` must be a category key
 * under category_is, and `action_value` under auto_classify. The default of `is_active` is already
 * in output form, 1 and not true.
 */
export const mailRule = z
  .object({
    name: required("规则名称"),
    condition_type: z.enum(["sender_contains", "subject_contains", "body_contains", "category_is"]),
    condition_value: required("触发条件"),
    action: z.enum(["auto_reply", "mark_important", "auto_classify"]),
    action_value: z.string().trim().max(10_000, "回复内容过长").default(""),
    is_active: flag.transform((isOn) => (isOn ? 1 : 0)).default(1),
  })
  .refine(
    (rule) => rule.condition_type !== "category_is" || isCategory(rule.condition_value),
    "请选择作为条件的分类",
  )
  .refine(
    (rule) => rule.action !== "auto_classify" || isCategory(rule.action_value),
    "请选择要指定的分类",
  ) satisfies z.ZodType<Omit<MailRule, "id">>;
