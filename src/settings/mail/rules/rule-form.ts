import type { MailRule, MailRuleInput } from "common/mail";

export const MAIL_RULE_CONDITIONS = {
  sender_contains: "发件人包含",
  subject_contains: "主题包含",
  body_contains: "正文包含",
  category_is: "AI分类为",
};

export const MAIL_RULE_ACTIONS = {
  auto_reply: "自动回复",
  mark_important: "标记重要",
  auto_classify: "指定分类",
};

export const MAIL_RULE_CATEGORIES = {
  work: "工作",
  personal: "个人",
  ad: "广告",
  notification: "通知",
  finance: "财务",
  social: "社交",
};

export const BLANK_RULE: MailRuleInput = {
  name: "",
  condition_type: "sender_contains",
  condition_value: "",
  action: "auto_reply",
  action_value: "",
};

/** What is sent. Throws, in the words for the user, when something is missing. */
export function checkedRule(form: MailRuleInput): MailRuleInput {
  const [name, condition_value, action_value] = [
    form.name.trim(),
    form.condition_value.trim(),
    form.action_value.trim(),
  ];
  if (!name || !condition_value) throw new Error("请填写规则名称和完整触发条件");
  if (form.action === "auto_classify" && !action_value) throw new Error("请选择要指定的分类");
  return { ...form, name, condition_value, action_value };
}

export const ruleSummary = ({ condition_type, condition_value, action, action_value }: MailRule) =>
  `当${MAIL_RULE_CONDITIONS[condition_type]}「${condition_value}」时 → ${MAIL_RULE_ACTIONS[action]}${action_value ? `：${action_value}` : ""}`;
