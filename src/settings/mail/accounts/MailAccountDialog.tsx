/*
 * Leads the user through adding a mailbox in two steps within one modal: a grid of providers, then
 * the form for the chosen one. The chosen preset is the only state kept here, and whether it is
 * set decides the step, the heading and the back button. The form values, the running request and
 * its failure belong to the caller and pass through to AccountForm; choosing a preset also writes
 * its servers into those values.
 */
import type { MailAccountInput } from "common/mail";
import { ArrowLeft, X } from "lucide-react";
import { useId, useState } from "react";
import type { ApiError } from "@/core/api";
import { IconButton, Modal } from "@/core/ui";
import { AccountForm } from "./AccountForm";
import { withPreset } from "./account-form";
import { CUSTOM_PRESET, MAIL_ACCOUNT_PRESETS, type MailAccountPreset } from "./presets";

interface MailAccountDialogProps {
  /** Held by the caller, so that what was typed outlasts closing. */
  form: MailAccountInput;
  onChange(form: MailAccountInput): void;
  isAdding: boolean;
  failure?: ApiError;
  onSubmit(): void;
  onClose(): void;
}

/**
 * The custom preset is recognised by identity, so it has to be the shared CUSTOM_PRESET object and
 * not a copy of it.
 */
function subtitleOf(preset?: MailAccountPreset) {
  if (!preset) return "选择后无需填写服务器";
  return preset === CUSTOM_PRESET ? "填写邮箱与服务器信息" : `填写邮箱地址和${preset.codeLabel}即可`;
}

/**
 * Only onClose is taken out, as the form has no use for it. The remaining props are exactly what
 * AccountForm needs besides the preset.
 */
export function MailAccountDialog({ onClose, ...rest }: MailAccountDialogProps) {
  // Undefined means that the grid is showing. Each opening starts there, even when the caller's
  // form still holds an earlier provider and its servers.
  const [preset, setPreset] = useState<MailAccountPreset>();
  const heading = useId();

  function choose(chosen: MailAccountPreset) {
    setPreset(chosen);
    // Going back and choosing again keeps the address and code but overwrites hosts and ports,
    // including those typed by hand. Since this goes through onChange, the caller also drops the
    // last failure.
    rest.onChange(withPreset(rest.form, chosen));
  }

  return (
    <Modal
      aria-labelledby={heading}
      onClose={onClose}
      overlayClassName="items-end justify-center pt-3 sm:items-center sm:p-4"
      className="max-h-full w-full rounded-t-xl bg-raised pb-[env(safe-area-inset-bottom)] shadow-floating sm:max-w-lg sm:rounded-xl"
    >
      <header className="flex items-start gap-2 py-3 pr-2.5 pl-5">
        {preset && (
          <IconButton label="返回选择邮箱" className="-ml-2.5" onClick={() => setPreset(undefined)}>
            <ArrowLeft size={18} />
          </IconButton>
        )}
        <div className="min-w-0 flex-1 pt-1">
          <h2 id={heading} className="font-semibold text-lg">
            {preset ? `添加 ${preset.name}` : "选择邮箱服务商"}
          </h2>
          <p className="text-muted text-sm">{subtitleOf(preset)}</p>
        </div>
        <IconButton label="关闭" onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="min-h-0 overflow-y-auto px-5 pt-1 pb-5">
        {preset ? <AccountForm preset={preset} {...rest} /> : <PresetGrid onChoose={choose} />}
      </div>
    </Modal>
  );
}

/**
 * The buttons follow the order of MAIL_ACCOUNT_PRESETS. The coloured character is hidden from
 * screen readers because the name beside it already identifies the provider.
 */
const PresetGrid = ({ onChoose }: { onChoose(preset: MailAccountPreset): void }) => (
  <div className="grid gap-2 sm:grid-cols-2">
    {MAIL_ACCOUNT_PRESETS.map((preset) => (
      <button
        key={preset.key}
        type="button"
        onClick={() => onChoose(preset)}
        className="flex items-center gap-3 rounded-lg border border-line p-2.5 text-left transition-colors hover:bg-hover active:bg-pressed"
      >
        <span
          aria-hidden
          style={{ backgroundColor: preset.color }}
          className="flex size-8 shrink-0 items-center justify-center rounded-md font-semibold text-white"
        >
          {preset.icon}
        </span>
        <span className="min-w-0">
          <span className="block truncate font-medium">{preset.name}</span>
          <span className="block truncate text-muted text-xs">{preset.description}</span>
        </span>
      </button>
    ))}
  </div>
);
