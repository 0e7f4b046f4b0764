import type { ComponentProps } from "react";
import { Input, Label } from "../core/kit/controls";
import { textsUnder } from "../locales";

export const imapText = textsUnder("pages.settings.connections.imap");

interface FieldProps extends Omit<ComponentProps<"input">, "onChange"> {
  id: string;
  label: string;
  hint?: string;
  onChange(value: string): void;
}

export const Field = ({ id, label, hint, onChange, ...input }: FieldProps) => (
  <div className="mail-form-item">
    <Label htmlFor={id}>{label}</Label>
    <Input
      id={id}
      aria-describedby={hint && `${id}-hint`}
      {...input}
      onChange={({ target }) => onChange(target.value)}
    />
    {hint && (
      <p id={`${id}-hint`} className="text-faint text-xs">
        {hint}
      </p>
    )}
  </div>
);
