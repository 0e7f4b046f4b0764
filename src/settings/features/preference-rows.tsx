/*
 * Provides the building blocks for preference rows, from a bare menu up to rows bound to a stored
 * preference. ChoiceMenu draws the options, MenuRow puts it beside a title and description, and
 * PreferenceMenu adds reading and writing by name. Callers that must convert a value use the first
 * two and supply value and onChange themselves.
 */
import { usePreferences } from "@/core/preferences";
import { Checkbox, Select, Switch } from "@/core/ui";
import { SettingsRow } from "../SettingsRow";

/** Values with their labels, in the order of the menu. */
export type Choices = readonly (readonly [value: string, label: string])[];

interface ChoiceMenuProps {
  label: string;
  choices: Choices;
  value: string;
  onChange(value: string): void;
}

/**
 * Controlled by value, so the selection changes only when the caller passes the new one back in.
 */
export const ChoiceMenu = ({ label, choices, value, onChange }: ChoiceMenuProps) => (
  <Select aria-label={label} value={value} onChange={({ target }) => onChange(target.value)}>
    {choices.map(([value, text]) => (
      <option key={value} value={value}>
        {text}
      </option>
    ))}
  </Select>
);

interface RowTexts {
  title: string;
  desc: string;
}

/**
 * The row's title doubles as the accessible label of the menu, which is why label is left out of
 * the props.
 */
export const MenuRow = ({ title, desc, ...menu }: RowTexts & Omit<ChoiceMenuProps, "label">) => (
  <SettingsRow title={title} desc={desc}>
    <div className="w-40">
      <ChoiceMenu label={title} {...menu} />
    </div>
  </SettingsRow>
);

/** A menu over one preference. */
export function PreferenceMenu({ name, ...row }: RowTexts & { name: string; choices: Choices }) {
  const { getPref, setPref } = usePreferences();
  return <MenuRow {...row} value={getPref(name)} onChange={(value) => setPref(name, value)} />;
}

/** A preference that is on unless it says "false". */
export function PreferenceToggle({
  name,
  isSwitch,
  ...row
}: RowTexts & { name: string; isSwitch?: boolean }) {
  // Both components take the same props here, so isSwitch changes only the look. The boolean is
  // stored as the string "true" or "false", to match the comparison below.
  const Toggle = isSwitch ? Switch : Checkbox;
  const { getPref, setPref } = usePreferences();
  return (
    <SettingsRow {...row}>
      <Toggle
        aria-label={row.title}
        className="justify-end"
        checked={getPref(name) !== "false"}
        onChange={(isOn) => setPref(name, String(isOn))}
      />
    </SettingsRow>
  );
}
