import type { MailRule, MailRuleInput } from "common/mail";
import type { ChangeEvent, FormEvent } from "react";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { useKeptForm } from "@/core/saving/useKeptForm";
import { Button, Field, Select, SheetForm, TextArea, TextInput } from "@/core/ui";
import {
  BLANK_RULE,
  checkedRule,
  MAIL_RULE_ACTIONS,
  MAIL_RULE_CATEGORIES,
  MAIL_RULE_CONDITIONS,
} from "./rule-form";

interface RuleFormProps {
  onCreated(rule: MailRule): void;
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

/** A new rule. What was filled in is there again after the form was closed. */
export function RuleForm({ onCreated, onCancel }: RuleFormProps) {
  const { form, change, save } = useKeptForm({
    place: "mail-rule:new",
    record: BLANK_RULE,
    formOf: (blank) => blank,
    question: "规则尚未创建，确定放弃填写的内容吗？",
  });
  const { run, isBusy: isCreating } = useAction("添加失败");

  function submit(event: FormEvent) {
    event.preventDefault();
    void run(async () => {
      const input = checkedRule(form);
      const question = "自动回复会代表你向匹配的发件人发送邮件。确认创建并启用这条规则？";
      if (input.action === "auto_reply" && !confirm(question)) return;
      onCreated(await save((_, __, key) => api.mail.addRule(input, key)));
    });
  }

  /** A value is `emptied` with the choice that gave it its meaning: a reply text is no category. */
  const bind = (field: keyof MailRuleInput, emptied?: keyof MailRuleInput) => ({
    value: form[field],
    onChange: ({ target }: ChangeEvent<{ value: string }>) =>
      change({ ...(emptied && { [emptied]: "" }), [field]: target.value }),
  });

  function actionValue(ids: { id: string }) {
    const props = { ...ids, ...bind("action_value") };
    if (form.action === "auto_classify") return <Select {...props}>{CATEGORY_OPTIONS}</Select>;
    if (form.action === "mark_important") return <TextInput {...props} placeholder="（选填）" />;
    return <TextArea {...props} rows={2} placeholder="自动回复内容（留空则由AI生成）" />;
  }

  return (
    <SheetForm
      aria-label="新建规则"
      busy={isCreating}
      className="grid gap-3 border-line border-t p-4 sm:grid-cols-2"
      onSubmit={submit}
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
    </SheetForm>
  );
}
