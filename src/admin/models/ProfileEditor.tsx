/*
 * Renders the editor for one provider connection and wires its fields to the state in useProfiles.
 * Edits go into the shared form at once; saving and testing read that form, so nothing has to be
 * collected from the inputs first. The address is validated on each render, and its error blocks
 * saving, testing and refreshing the models. The fields below the provider and name are remounted
 * whenever a new form begins, which also gives them a new model reading.
 */
import { validatePlatformApiBase } from "common/ai-profiles";
import { Button, Checkbox, Field, Select, TextArea, TextInput } from "@/core/ui";
import { AdminSection } from "../frames";
import { ModelField } from "./ModelField";
import { AI_PROVIDER_PRESETS, presetOf } from "./presets";
import { type ProfileForm, providerFields, WITHOUT_KEY } from "./profile-form";
import { useModelReading } from "./useModelReading";
import type { Profiles } from "./useProfiles";

/**
 * Opens a new tab that gets neither a handle on this window nor a referrer.
 */
const OutsideLink = ({ href, children }: { href: string; children: string }) => (
  <a href={href} target="_blank" rel="noopener noreferrer" className="text-accent hover:underline">
    {children}
  </a>
);

/**
 * The two number inputs take their default on mount only, so they show another form's numbers only
 * because the parent is remounted with a new key. The prompt and the checkbox are controlled and
 * follow the form directly.
 */
function AdvancedFields({ form, change }: { form: ProfileForm; change(fields: Partial<ProfileForm>): void }) {
  return (
    <details className="border-line border-t pt-3">
      <summary className="font-medium text-muted text-sm max-md:py-3">高级设置 · 提示词与输出</summary>
      <div className="mt-3 grid gap-4 sm:grid-cols-2">
        {/* Not controlled: "0." and an emptied field must stay as typed while their number is 0. */}
        <Field label="最大输出 Token">
          {(ids) => (
            <TextInput
              {...ids}
              type="number"
              min={100}
              max={32_000}
              defaultValue={form.max_tokens}
              onChange={({ target }) => change({ max_tokens: Number(target.value) })}
            />
          )}
        </Field>
        <Field label="温度">
          {(ids) => (
            <TextInput
              {...ids}
              type="number"
              min={0}
              max={2}
              step={0.1}
              defaultValue={form.temperature}
              onChange={({ target }) => change({ temperature: Number(target.value) })}
            />
          )}
        </Field>
        <Field label="平台系统提示词（可选）" className="sm:col-span-2">
          {(ids) => (
            <TextArea
              {...ids}
              rows={4}
              value={form.system_prompt}
              onChange={({ target }) => change({ system_prompt: target.value })}
            />
          )}
        </Field>
        <Checkbox checked={form.enabled} onChange={(enabled) => change({ enabled })}>
          启用此连接
        </Checkbox>
      </div>
    </details>
  );
}

/** Takes the form's generation as its key. */
function ConnectionFields({ profiles, addressError }: { profiles: Profiles; addressError: string }) {
  const { form, setForm } = profiles;
  // Merges into the newest form rather than the rendered one, so that several changes before the
  // next render all survive. Editing the address passes WITHOUT_KEY along with it, because a key
  // must not follow to another address.
  const change = (fields: Partial<ProfileForm>) => setForm((now) => ({ ...now, ...fields }));
  // A suggestion may arrive after the user has picked a model, so emptiness is checked on the form
  // as it is at that moment, and a model already there wins.
  const reading = useModelReading(form, (model) => setForm((now) => (now.model ? now : { ...now, model })));
  return (
    <>
      <Field label="API 地址" error={addressError || undefined}>
        {(ids) => (
          <TextInput
            {...ids}
            placeholder="https://…/v1"
            aria-invalid={addressError !== ""}
            value={form.api_base}
            onChange={({ target }) => change({ api_base: target.value, ...WITHOUT_KEY })}
          />
        )}
      </Field>
      <Field
        label="API Key"
        error={form.credential_recovery_required ? "原密钥不可读取，请填入新 Key 后重新配置。" : undefined}
      >
        {(ids) => (
          <TextInput
            {...ids}
            type="password"
            autoComplete="one-time-code"
            placeholder={form.has_api_key ? "已安全保存，留空保留此连接的密钥" : "填写此开放平台的 API Key"}
            value={form.api_key}
            onChange={({ target }) => {
              // has_api_key stays as it was, so clearing the input again falls back to the stored
              // key.
              change({ api_key: target.value });
              // The list was read with the former key. Resetting drops it along with any answer
              // still under way; leaving the input with a non-blank key then starts an explicit
              // reading.
              reading.reset();
            }}
            onBlur={() => form.api_key.trim() && reading.discoverModels(true)}
          />
        )}
      </Field>
      <ModelField
        model={form.model}
        reading={reading}
        canRead={!addressError}
        onChange={(model) => change({ model })}
      />
      <AdvancedFields form={form} change={change} />
    </>
  );
}

export function ProfileEditor({ profiles }: { profiles: Profiles }) {
  const { form, running } = profiles;
  // The select takes its value from the preset, not from the form, so an unknown provider id still
  // matches an option: the custom one.
  const preset = presetOf(form.provider_id);
  const { error } = validatePlatformApiBase(form.api_base);
  // Replaces name, address, model and key with those of the provider but keeps the id, prompt and
  // limits: choosing "openai" while editing profile "p1" still edits "p1", now named "OpenAI" with
  // no model. It calls begin, which leaves the comparison form alone, so the switch counts as an
  // unsaved change.
  const chooseProvider = (id: string) => profiles.begin({ ...form, ...providerFields(id) });
  // The disabled fieldset locks every control inside it while an action or the first load runs, so
  // the form cannot change under a save. The generation serves as key for ConnectionFields,
  // because the uncontrolled inputs and the model list would otherwise outlive their form.
  return (
    <AdminSection label="连接配置" title={form.id ? "编辑连接" : "添加模型连接"}>
      <fieldset disabled={profiles.isBusy} className="flex min-w-0 flex-col gap-4">
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="开放平台">
            {(ids) => (
              <Select {...ids} value={preset.id} onChange={({ target }) => chooseProvider(target.value)}>
                {AI_PROVIDER_PRESETS.map(({ id, name }) => (
                  <option key={id} value={id}>
                    {name}
                  </option>
                ))}
              </Select>
            )}
          </Field>
          <Field label="连接名称">
            {(ids) => (
              <TextInput
                {...ids}
                placeholder="例如：DeepSeek 日常对话"
                maxLength={80}
                value={form.name}
                onChange={({ target }) => profiles.setForm({ ...form, name: target.value })}
              />
            )}
          </Field>
        </div>
        <p className="-mt-2 flex flex-wrap gap-x-3 gap-y-1 text-faint text-xs">
          {preset.note}
          {preset.console && <OutsideLink href={preset.console}>开放平台 / 获取 API Key</OutsideLink>}
          {preset.docs && <OutsideLink href={preset.docs}>接入文档</OutsideLink>}
        </p>
        <ConnectionFields key={profiles.generation} profiles={profiles} addressError={error} />
        <div className="flex gap-2">
          <Button
            kind="primary"
            busy={running === "save"}
            disabled={error !== ""}
            onClick={profiles.saveProfile}
          >
            {running === "save" ? "保存中…" : "保存连接"}
          </Button>
          <Button busy={running === "test"} disabled={error !== ""} onClick={profiles.testProfile}>
            {running === "test" ? "测试中…" : "测试连接"}
          </Button>
        </div>
      </fieldset>
    </AdminSection>
  );
}
