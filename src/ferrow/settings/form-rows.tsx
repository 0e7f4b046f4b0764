/*
 * Labelled rows for settings forms, one around a switch and one around a select, and the submit
 * button that goes with them. Each row makes an id with useId and hands it to both SettingsRow and
 * the control, which ties label, control and description together. The rows hold no value of their
 * own: the caller passes it in and hears of changes through onChange.
 */
import type { LucideIcon } from "lucide-react";
import { type ComponentProps, useId } from "react";
import { Button } from "../core/kit/Button";
import { Select, Switch } from "../core/kit/controls";
import { messages } from "../locales";
import { descriptionIdOf, SettingsRow } from "./settings-card";

interface Texts {
  title: string;
  description?: string;
}

type SwitchRowProps = Texts & { checked: boolean; onChange(checked: boolean): void };

export function SwitchRow({ checked, onChange, ...texts }: SwitchRowProps) {
  const id = useId();
  return (
    <SettingsRow {...texts} controlId={id}>
      <Switch
        id={id}
        aria-describedby={texts.description && descriptionIdOf(id)}
        checked={checked}
        onCheckedChange={onChange}
      />
    </SettingsRow>
  );
}

type SelectRowProps = Texts &
  Omit<ComponentProps<"select">, "onChange"> & {
    icon: LucideIcon;
    placeholder: string;
    onChange(value: string): void;
  };

/**
 * `value` arrives through `rest`. As `rest` is spread first, an `id` or `className` from the
 * caller gives way to the ones set here. The first option supplies the placeholder text and, being
 * hidden, is not offered in the opened list.
 */
export function SelectRow({
  title,
  description,
  icon: Icon,
  placeholder,
  onChange,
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
          onChange={({ target }) => onChange(target.value)}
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

/**
 * The button may stand outside its form: the `form` attribute names the form's id, so a click
 * still submits it.
 */
export const SaveButton = ({ form, isSaving }: { form: string; isSaving: boolean }) => (
  <Button type="submit" form={form} size="xs" disabled={isSaving}>
    {messages[isSaving ? "common.actions.saving" : "common.actions.saveChanges"]()}
  </Button>
);
