import type { LucideIcon } from "lucide-react";
import { type ComponentProps, useId } from "react";
import { Controller } from "react-hook-form";
import { Button } from "../core/kit/Button";
import { Select, Switch } from "../core/kit/controls";
import { messages } from "../locales";
import { descriptionIdOf, SettingsRow } from "./settings-card";

interface Texts {
  title: string;
  description?: string;
}

/** For the field `name` of the form around it. */
export function SwitchRow({ name, ...texts }: Texts & { name: string }) {
  const id = useId();
  return (
    <SettingsRow {...texts} controlId={id}>
      <Controller
        name={name}
        render={({ field }) => (
          <Switch
            id={id}
            aria-describedby={texts.description && descriptionIdOf(id)}
            checked={Boolean(field.value)}
            onCheckedChange={field.onChange}
          />
        )}
      />
    </SettingsRow>
  );
}

type SelectRowProps = Texts & ComponentProps<"select"> & { icon: LucideIcon; placeholder: string };

export function SelectRow({
  title,
  description,
  icon: Icon,
  placeholder,
  children,
  ...rest
}: SelectRowProps) {
  const id = useId();
  return (
    <SettingsRow stacks title={title} description={description} controlId={id}>
      <div className="relative flex shrink-0 items-center">
        <Icon className="pointer-events-none absolute left-2.5 size-4 stroke-[1.75] text-muted" />
        <Select
          {...rest}
          id={id}
          aria-describedby={description && descriptionIdOf(id)}
          className="mail-settings-select pl-8"
        >
          <option value="" hidden>
            {placeholder}
          </option>
          {children}
        </Select>
      </div>
    </SettingsRow>
  );
}

export const SaveButton = ({ form, isSaving }: { form: string; isSaving: boolean }) => (
  <Button type="submit" form={form} size="xs" disabled={isSaving}>
    {messages[isSaving ? "common.actions.saving" : "common.actions.saveChanges"]()}
  </Button>
);
