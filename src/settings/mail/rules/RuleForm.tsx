import type { MailRuleInput } from "common/mail";
import type { ChangeEvent } from "react";
import { Button, Field, Select, TextArea, TextInput } from "@/core/ui";
import { MAIL_RULE_ACTIONS, MAIL_RULE_CATEGORIES, MAIL_RULE_CONDITIONS } from "./rule-form";

interface RuleFormProps {
  form: MailRuleInput;
  onChange(form: MailRuleInput): void;
  isCreating: boolean;
  onSubmit(): void;
  onCancel(): void;
}

const optionsOf = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => (
    <option key={value} value={value}>
      {label}
    </option>
  ));

const CATEGORY_OPTIONS = optionsOf({ "": "选择分类", ...MAIL_RULE_CATEGORIES });
const VALUE_LABELS = { auto_reply: "回复内容", auto_classify: "分类标签", mark_important: "标记值" };

export function RuleForm({ form, onChange, isCreating, onSubmit, onCancel }: RuleFormProps) {
  /** A value is `emptied` with the choice that gave it its meaning: a reply text is no category. */
  const bind = (field: keyof MailRuleInput, emptied?: keyof MailRuleInput) => ({
    value: form[field],
    onChange: ({ target }: ChangeEvent<{ value: string }>) =>
      onChange({ ...form, ...(emptied && { [emptied]: "" }), [field]: target.value }),
  });

  function actionValue(ids: { id: string }) {
    const props = { ...ids, ...bind("action_value") };
    if (form.action === "auto_classify") return <Select {...props}>{CATEGORY_OPTIONS}</Select>;
    if (form.action === "mark_important") return <TextInput {...props} placeholder="（选填）" />;
    return <TextArea {...props} rows={2} placeholder="自动回复内容（留空则由AI生成）" />;
  }

  return (
    <form
      aria-label="新建规则"
      className="grid gap-3 border-line border-t p-4 sm:grid-cols-2"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <Field label="规则名称" className="sm:col-span-2">
        {(ids) => <TextInput {...ids} {...bind("name")} autoFocus placeholder="如：自动回复工作邮件" />}
      </Field>
      <Field label="触发条件">
        {(ids) => (
          <Select {...ids} {...bind("condition_type", "condition_value")}>
            {optionsOf(MAIL_RULE_CONDITIONS)}
          </Select>
        )}
      </Field>
      <Field label="条件值">
        {(ids) =>
          form.condition_type === "category_is" ? (
            <Select {...ids} {...bind("condition_value")}>
              {CATEGORY_OPTIONS}
            </Select>
          ) : (
            <TextInput {...ids} {...bind("condition_value")} placeholder="输入关键词" />
          )
        }
      </Field>
      <Field label="执行动作">
        {(ids) => (
          <Select {...ids} {...bind("action", "action_value")}>
            {optionsOf(MAIL_RULE_ACTIONS)}
          </Select>
        )}
      </Field>
      <Field label={VALUE_LABELS[form.action]}>{actionValue}</Field>
      <div className="flex justify-end gap-2 sm:col-span-2">
        <Button disabled={isCreating} onClick={onCancel}>
          取消
        </Button>
        <Button kind="primary" type="submit" busy={isCreating}>
          {isCreating ? "创建中..." : "创建规则"}
        </Button>
      </div>
    </form>
  );
}
