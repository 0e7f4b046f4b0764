/*
 * Draws the form for one new mailbox, fitted to the chosen preset. The values live with the
 * caller: each field hands back a copy of the whole form through onChange, and submitting merely
 * calls onSubmit, so the full check and the request happen elsewhere. The guide to getting a code
 * folds out on demand. Server fields appear just for the custom preset, since the other presets
 * bring their own hosts and ports.
 */
import type { MailAccountInput } from "common/mail";
import { ChevronRight, ExternalLink } from "lucide-react";
import { Fragment, useId, useState } from "react";
import type { ApiError } from "@/core/api";
import { Button, classes, Field, Notice, TextInput } from "@/core/ui";
import { readPort } from "./account-form";
import { CUSTOM_PRESET, type MailAccountPreset } from "./presets";

interface FormProps {
  form: MailAccountInput;
  onChange(form: MailAccountInput): void;
}

interface AccountFormProps extends FormProps {
  preset: MailAccountPreset;
  isAdding: boolean;
  /** Why the mailbox was not added. */
  failure?: ApiError;
  onSubmit(): void;
}

/**
 * Typing the address also fills username. The code is trimmed at every change, so a pasted code
 * loses the spaces around it but not those inside. The submit button needs merely a non-empty
 * address and code; the address format and the hosts are checked by checkedAccount once the caller
 * submits. A failure is drawn here only if it has details.
 */
export function AccountForm({ preset, form, onChange, isAdding, failure, onSubmit }: AccountFormProps) {
  const [showsGuide, setShowsGuide] = useState(false);
  // Links the label and the hint to the code input, with an id that stays unique on the page.
  const code = useId();
  return (
    // The browser's own check of the address would come before ours, in its own words.
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a new page, losing what
        // was typed.
        event.preventDefault();
        onSubmit();
      }}
    >
      <Field label="邮箱地址">
        {(ids) => (
          <TextInput
            {...ids}
            autoFocus
            type="email"
            name="mail_account_email"
            autoComplete="off"
            placeholder="name@example.com"
            value={form.email}
            onChange={({ target }) => onChange({ ...form, email: target.value, username: target.value })}
          />
        )}
      </Field>
      <div className="flex flex-col gap-1">
        <div className="flex items-center justify-between">
          <label htmlFor={code} className="font-medium text-muted text-sm">
            {preset.codeLabel}
          </label>
          <Button
            kind="quiet"
            size="sm"
            className="-my-1 -mr-2 text-accent! max-md:-my-3"
            aria-expanded={showsGuide}
            onClick={() => setShowsGuide(!showsGuide)}
          >
            如何获取
          </Button>
        </div>
        <TextInput
          id={code}
          aria-describedby={`${code}-hint`}
          type="password"
          name="mail_account_app_password"
          autoComplete="one-time-code"
          placeholder={preset.codePlaceholder}
          value={form.password}
          onChange={({ target }) => onChange({ ...form, password: target.value.trim() })}
        />
        <p id={`${code}-hint`} className="text-faint text-xs">
          请勿填写邮箱登录密码
        </p>
      </div>
      {showsGuide && <Guide preset={preset} />}
      {preset === CUSTOM_PRESET && <Servers form={form} onChange={onChange} />}
      {failure?.details && (
        <Notice role="note" tone="danger" title={failure.message}>
          {failure.details}
        </Notice>
      )}
      <Button kind="primary" size="lg" type="submit" busy={isAdding} disabled={!form.email || !form.password}>
        {isAdding ? "正在验证..." : "添加邮箱"}
      </Button>
      <p className="-mt-1 text-center text-faint text-xs">凭证将加密保存，可随时删除账户</p>
    </form>
  );
}

/**
 * The step texts serve as React keys, so the steps within one guide must differ. The button
 * appears only for a preset with a portal, which the custom one lacks. With noopener and
 * noreferrer the opened page gets neither a handle on this window nor its address.
 */
const Guide = ({ preset: { guide, portal, portalLabel } }: { preset: MailAccountPreset }) => (
  <div className="rounded-md bg-hover p-3 text-sm">
    <ol className="space-y-1">
      {guide.map((step, index) => (
        <li key={step}>
          <span className="text-faint tabular-nums">{index + 1}.</span> {step}
        </li>
      ))}
    </ol>
    {portal && (
      <Button
        className="mt-3"
        icon={<ExternalLink size={14} />}
        onClick={() => window.open(portal, "_blank", "noopener,noreferrer")}
      >
        {portalLabel}
      </Button>
    )}
  </div>
);

/**
 * Starts open because the custom preset brings empty hosts, which must be filled in before
 * checkedAccount accepts the form. Folding it unmounts the inputs but loses nothing: the values
 * sit in the form, and the inputs start from them again when reopened.
 */
function Servers({ form, onChange }: FormProps) {
  const [isOpen, setOpen] = useState(true);
  return (
    <div>
      <Button
        kind="quiet"
        size="sm"
        className="-ml-2"
        aria-expanded={isOpen}
        icon={<ChevronRight size={14} className={classes("transition-transform", isOpen && "rotate-90")} />}
        onClick={() => setOpen(!isOpen)}
      >
        服务器设置（IMAP/SMTP）
      </Button>
      {isOpen && (
        <div className="mt-2 grid grid-cols-[1fr_7rem] gap-3">
          {(["imap", "smtp"] as const).map((protocol) => {
            // For "imap" this gives "imap_host" and "imap_port". The const assertion keeps them as
            // literal types, so TypeScript can tell that one indexes a string and the other a
            // number.
            const [host, port] = [`${protocol}_host`, `${protocol}_port`] as const;
            return (
              <Fragment key={protocol}>
                <Field label={`${protocol.toUpperCase()} 服务器`}>
                  {(ids) => (
                    <TextInput
                      {...ids}
                      autoCapitalize="none"
                      spellCheck={false}
                      placeholder={`${protocol}.example.com`}
                      value={form[host]}
                      onChange={({ target }) => onChange({ ...form, [host]: target.value })}
                    />
                  )}
                </Field>
                <Field label={`${protocol.toUpperCase()} 端口`}>
                  {(ids) => (
                    // The field keeps what is being typed, or a port could never be cleared to type another.
                    <TextInput
                      {...ids}
                      inputMode="numeric"
                      defaultValue={form[port]}
                      onChange={({ target }) => onChange({ ...form, [port]: readPort(target.value, port) })}
                      onBlur={({ target }) => {
                        // Shows the port that was really stored. After clearing the IMAP port the
                        // form holds 993, and after typing "25abc" it holds 25, so the field
                        // changes to that when it is left. The element is written to directly
                        // because React applies defaultValue only on mounting.
                        target.value = String(form[port]);
                      }}
                    />
                  )}
                </Field>
              </Fragment>
            );
          })}
        </div>
      )}
    </div>
  );
}
