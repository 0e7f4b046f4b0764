/** The mail client's settings. Their schemas stand apart, so that reading a setting does not bring the validator. */

export const MAIL_CATEGORY_IDS = [
  "Important",
  "All Mail",
  "Personal",
  "Promotions",
  "Updates",
  "Unread",
] as const;

export interface MailCategory {
  id: (typeof MAIL_CATEGORY_IDS)[number];
  name: string;
  searchValue: string;
  order: number;
  icon?: string;
  isDefault: boolean;
}

export interface AiLabelRule {
  name: string;
  usecase: string;
}

export interface AiSettings {
  /** Turns every AI feature off. */
  disabled: boolean;
  summaries: boolean;
  autoLabels: boolean;
  replyDrafts: boolean;
  /** Absent for the default labels. */
  labels?: AiLabelRule[];
}

export type ColorTheme = "light" | "dark" | "system";

export type ImageCompressionLevel = "low" | "medium" | "original";

export interface UserSettings {
  language: string;
  timezone: string;
  dynamicContent?: boolean;
  externalImages: boolean;
  customPrompt: string;
  isOnboarded?: boolean;
  trustedSenders?: string[];
  colorTheme: ColorTheme;
  ferrowSignature: boolean;
  categories?: MailCategory[];
  defaultEmailAlias?: string;
  imageCompression: ImageCompressionLevel;
  autoRead: boolean;
  animations: boolean;
  ai: AiSettings;
}

export const maxAiLabels = 32;
export const aiLabelLimits = { name: 60, usecase: 300 };

export const defaultAutoLabels: AiLabelRule[] = Object.entries({
  "to respond": "emails you need to respond to. NOT sales, marketing, or promotions.",
  FYI: "emails that are not important, but you should know about. NOT sales, marketing, or promotions.",
  comment: "Team chats in tools like Feishu Docs, DingTalk, etc. NOT marketing, sales, or promotions.",
  notification: "Automated updates from services you use. NOT sales, marketing, or promotions.",
  promotion: "Sales, marketing, cold emails, special offers or promotions. NOT to respond to.",
  meeting: "Calendar events, invites, etc. NOT sales, marketing, or promotions.",
  billing: "Billing notifications. NOT sales, marketing, or promotions.",
}).map(([name, usecase]) => ({ name, usecase }));

const CATEGORY_ROWS = [
  ["Important", "is:important NOT is:sent NOT is:draft", "Lightning"],
  ["All Mail", "NOT is:draft (is:inbox OR (is:sent AND to:me))", "Mail"],
  ["Personal", "is:personal NOT is:sent NOT is:draft", "User"],
  ["Promotions", "is:promotions NOT is:sent NOT is:draft", "Tag"],
  ["Updates", "is:updates NOT is:sent NOT is:draft", "Bell"],
  ["Unread", "is:unread NOT is:sent NOT is:draft", "ScanEye"],
] as const;

export const defaultMailCategories: MailCategory[] = CATEGORY_ROWS.map(([id, searchValue, icon], order) => ({
  id,
  name: id,
  searchValue,
  order,
  icon,
  isDefault: id === "All Mail",
}));

export const defaultAiSettings: AiSettings = {
  disabled: false,
  summaries: true,
  autoLabels: true,
  replyDrafts: false,
};

export const defaultUserSettings: UserSettings = {
  language: "en",
  timezone: "UTC",
  dynamicContent: false,
  externalImages: true,
  customPrompt: "",
  trustedSenders: [],
  isOnboarded: false,
  colorTheme: "system",
  ferrowSignature: true,
  autoRead: true,
  defaultEmailAlias: "",
  categories: defaultMailCategories,
  imageCompression: "medium",
  animations: false,
  ai: defaultAiSettings,
};
