/*
 * Renders the form for publishing a skill: its text fields, its required capabilities and its
 * required reading scopes. It holds no state; each edit is reported as a partial change, and the
 * parent passes the updated form back. The two groups of checkboxes are linked in one direction,
 * since ticking a scope also requires the capability to read content.
 */
import { SKILL_CAPABILITIES, SKILL_CONTENT_SCOPES, type SkillForm } from "common/skills";
import type { ChangeEvent } from "react";
import { Button, Checkbox, Field, TextArea, TextInput } from "@/core/ui";
import { AdminSection } from "../frames";

/**
 * Serves as the starting form and as what the form returns to after publishing. Its arrays are
 * shared between those uses, so they must be replaced, never changed in place, as the checkboxes
 * below do.
 */
export const BLANK_SKILL: SkillForm = {
  id: "",
  version: "1.0.0",
  name: "",
  instructions: "",
  source_url: "",
  source_revision: "",
  required_capabilities: [],
  required_content_scopes: [],
};

const READING = "kelvadore.content.read";
/**
 * Brings the scopes into the id and label shape that Choices expects.
 */
const SCOPES = SKILL_CONTENT_SCOPES.map(({ key, label }) => ({ id: key, label }));

interface ChoicesProps {
  legend: string;
  rows: { id: string; label: string }[];
  ticked: string[];
  /**
   * Receives the complete new selection, not just the row that changed.
   */
  onChange(ticked: string[]): void;
}

/**
 * A newly ticked id is appended, so the selection keeps the order of ticking and not that of the
 * rows: with ["b"] ticked, ticking "a" gives ["b", "a"]. Unticking builds a new array without the
 * id, leaving the form's own array alone.
 */
const Choices = ({ legend, rows, ticked, onChange }: ChoicesProps) => (
  <fieldset>
    <legend className="mb-1 font-medium text-muted text-sm">{legend}</legend>
    <div className="flex flex-wrap gap-x-5 gap-y-1">
      {rows.map(({ id, label }) => (
        <Checkbox
          key={id}
          checked={ticked.includes(id)}
          onChange={(isOn) => onChange(isOn ? [...ticked, id] : ticked.filter((each) => each !== id))}
        >
          {label}
        </Checkbox>
      ))}
    </div>
  </fieldset>
);

interface SkillPublisherProps {
  form: SkillForm;
  isBusy: boolean;
  /**
   * Separate from isBusy, which also covers loading and retiring: only publishing turns the
   * button's text and busy state on.
   */
  isPublishing: boolean;
  /**
   * Carries only the fields that changed; the parent must merge them into the form.
   */
  onChange(change: Partial<SkillForm>): void;
  onPublish(): void;
}

export function SkillPublisher({ form, isBusy, isPublishing, onChange, onPublish }: SkillPublisherProps) {
  const { required_capabilities: capabilities, required_content_scopes: scopes } = form;
  // Supplies value and onChange for a text field. The key type leaves out the names beginning with
  // "required_", because those hold arrays that a text input cannot show. Spread it after ids, as
  // the fields below do.
  const bound = (key: Exclude<keyof SkillForm, `required_${string}`>) => ({
    value: form[key],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      onChange({ [key]: target.value }),
  });

  function changeScopes(ticked: string[]) {
    // Choices adds or removes one id at a time, so a longer selection means that a scope was just
    // ticked. From no scopes and no capabilities, ticking one scope yields that scope plus
    // READING; the Set avoids a second READING when it is already there. Unticking leaves the
    // capabilities as they are, since READING may have been chosen for itself.
    const needed = ticked.length > scopes.length ? [...new Set([...capabilities, READING])] : capabilities;
    // Both fields go out in one change, so the form never holds the new scope without its
    // capability in between.
    onChange({ required_content_scopes: ticked, required_capabilities: needed });
  }

  // The fieldset locks all inputs while the page is busy. The publish button also waits until id,
  // name and instructions contain more than whitespace.
  return (
    <AdminSection
      label="上架官方 Skill"
      title="官方审核 Skill 包"
      note="仅管理员可上架。普通用户只能在 Harness 任务中选择已上架包；此处只接收声明式指令，禁止导入或执行第三方代码。"
    >
      <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-4">
        <div className="grid gap-4 sm:grid-cols-3">
          <Field label="包 ID">
            {(ids) => <TextInput {...ids} {...bound("id")} placeholder="meeting-brief" />}
          </Field>
          <Field label="SemVer 版本">{(ids) => <TextInput {...ids} {...bound("version")} />}</Field>
          <Field label="名称">
            {(ids) => <TextInput {...ids} {...bound("name")} placeholder="会议简报" />}
          </Field>
        </div>
        <Field label="审核后的声明式指令">
          {(ids) => (
            <TextArea
              {...ids}
              {...bound("instructions")}
              rows={4}
              className="resize-y"
              placeholder="说明处理边界、输出格式与必须保留的人工确认点。"
            />
          )}
        </Field>
        <Choices
          legend="此 Skill 启动前必须取得的能力"
          rows={SKILL_CAPABILITIES}
          ticked={capabilities}
          onChange={(ticked) => onChange({ required_capabilities: ticked })}
        />
        <Choices
          legend="此 Skill 启动前必须取得的读取范围"
          rows={SCOPES}
          ticked={scopes}
          onChange={changeScopes}
        />
        <p className="-mt-2 text-faint text-xs">
          这些声明会写入版本哈希，并在用户创建任务时由服务端强制校验；不会自动授予权限。
        </p>
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="审核来源 URL（可选）">
            {(ids) => (
              <TextInput
                {...ids}
                {...bound("source_url")}
                placeholder="https://git.example.com/team/skills"
              />
            )}
          </Field>
          <Field label="固定 revision（可选）">
            {(ids) => (
              <TextInput
                {...ids}
                {...bound("source_revision")}
                placeholder="完整 Git commit SHA 或 sha256:摘要"
              />
            )}
          </Field>
        </div>
        <p className="-mt-2 text-faint text-xs">
          两项需同时填写；revision 只能是完整 commit SHA 或 sha256 内容摘要，不能使用可变
          tag/分支。它们只记录审核证据并纳入版本哈希；平台不会下载、安装或执行来源代码。
        </p>
        <Button
          kind="primary"
          className="self-start"
          busy={isPublishing}
          disabled={[form.id, form.name, form.instructions].some((text) => !text.trim())}
          onClick={onPublish}
        >
          {isPublishing ? "上架中…" : "上架官方 Skill"}
        </Button>
      </fieldset>
    </AdminSection>
  );
}
