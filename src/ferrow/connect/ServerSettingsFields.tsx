import type { ServerSettings } from "common/mail-presets";
import { Label, Select } from "../core/kit/controls";
import { Field, imapText } from "./form-pieces";

const AS_TYPED = { autoCapitalize: "none", spellCheck: false };

interface ServerSettingsFieldsProps {
  title: string;
  idPrefix: string;
  value: ServerSettings;
  onChange(value: ServerSettings): void;
}

export function ServerSettingsFields({ title, idPrefix, value, onChange }: ServerSettingsFieldsProps) {
  const change = (part: Partial<ServerSettings>) => onChange({ ...value, ...part });
  return (
    <fieldset className="grid min-w-0 grid-cols-[minmax(0,1fr)_8rem] gap-3">
      <legend className="mb-2 font-medium text-faint text-xs">{title}</legend>
      <Field
        id={`${idPrefix}-host`}
        label={imapText("host")}
        {...AS_TYPED}
        value={value.host}
        onChange={(host) => change({ host: host.trim() })}
      />
      <Field
        id={`${idPrefix}-port`}
        label={imapText("port")}
        inputMode="numeric"
        value={value.port || ""}
        onChange={(port) => change({ port: Number(port.replace(/\D/g, "")) })}
      />
      <Field
        id={`${idPrefix}-username`}
        label={imapText("username")}
        {...AS_TYPED}
        value={value.username}
        onChange={(username) => change({ username })}
      />
      <div className="mail-form-item">
        <Label htmlFor={`${idPrefix}-security`}>{imapText("security")}</Label>
        <Select
          id={`${idPrefix}-security`}
          value={value.security}
          onChange={({ target }) => change({ security: target.value as ServerSettings["security"] })}
        >
          <option value="tls">{imapText("ssl")}</option>
          <option value="starttls">{imapText("starttls")}</option>
        </Select>
      </div>
    </fieldset>
  );
}
