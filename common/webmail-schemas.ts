import { z } from "zod";
import {
  aiLabelLimits,
  defaultAiSettings,
  MAIL_CATEGORY_IDS,
  maxAiLabels,
  type UserSettings,
} from "./webmail-settings";

const allDiffer = (values: unknown[]) => new Set(values).size === values.length;

const aiLabelRuleSchema = z.object({
  name: z.string().trim().min(1).max(aiLabelLimits.name),
  usecase: z.string().trim().max(aiLabelLimits.usecase),
});

export const aiSettingsSchema = z.object({
  disabled: z.boolean().default(false),
  summaries: z.boolean().default(true),
  autoLabels: z.boolean().default(true),
  replyDrafts: z.boolean().default(false),
  labels: z
    .array(aiLabelRuleSchema)
    .max(maxAiLabels)
    .refine((rules) => allDiffer(rules.map(({ name }) => name.toLowerCase())), "Label names must be unique")
    .optional(),
});

const mailCategorySchema = z.object({
  id: z.enum(MAIL_CATEGORY_IDS),
  name: z.string(),
  searchValue: z.string(),
  order: z.int(),
  icon: z.string().optional(),
  isDefault: z.boolean().default(false),
});

const mailCategoriesSchema = z
  .array(mailCategorySchema)
  .refine(
    (rows) => allDiffer(rows.map(({ order }) => order)),
    "Each mail category must have a unique order number",
  )
  .refine(
    (rows) => rows.filter(({ isDefault }) => isDefault).length === 1,
    "Exactly one mail category must be set as default",
  );

export const imageCompression = z.enum(["low", "medium", "original"]);

export const userSettingsSchema = z.object({
  language: z.string(),
  timezone: z.string(),
  dynamicContent: z.boolean().optional(),
  externalImages: z.boolean(),
  customPrompt: z.string().default(""),
  isOnboarded: z.boolean().optional(),
  trustedSenders: z.array(z.string()).optional(),
  colorTheme: z.enum(["light", "dark", "system"]).default("system"),
  ferrowSignature: z.boolean().default(true),
  categories: mailCategoriesSchema.optional(),
  defaultEmailAlias: z.string().optional(),
  imageCompression: imageCompression.default("medium"),
  autoRead: z.boolean().default(true),
  animations: z.boolean().default(false),
  ai: aiSettingsSchema.default(defaultAiSettings),
}) satisfies z.ZodType<UserSettings>;
