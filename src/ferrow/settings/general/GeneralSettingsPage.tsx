/*
 * Draws the form for language, time zone, default alias and a few switches. What it shows is
 * layered: the stored settings, or defaults until they are there, with the unsaved choices on top.
 * Each control only adds to those choices through `choose`; submitting the form hands them to
 * `submit`, which saves what the callback of useChoices makes of them. The interface language
 * follows the stored settings, not the select.
 */
import { defaultUserSettings, type UserSettings } from "common/webmail-settings";
import { Globe, Mail } from "lucide-react";
import { useEffect } from "react";
import { aliasLabel, preferredAlias } from "../../compose/rules/outgoing";
import { useEmailAliases } from "../../compose/useEmailAliases";
import { useDefaultConnection } from "../../core/data/connections";
import { useSettings } from "../../core/data/settings";
import { getLocale, setLocale, textsUnder } from "../../locales";
import { SaveButton, SelectRow, SwitchRow } from "../form-rows";
import { StoredSettingsSection } from "../StoredSettingsSection";
import { useChoices } from "../saving";
import { SettingsGroup, SettingsRow } from "../settings-card";
import { LANGUAGES } from "./languages";
import { TimezoneSelect } from "./TimezoneSelect";

const text = textsUnder("pages.settings.general");

/**
 * Each name is a key of the settings and also of the page's texts, where `${name}Description` has
 * to exist as well. `as const` keeps the literal names, which the lookups `shown[name]` and
 * `text(name)` are typed by.
 */
const SWITCHES = ["ferrowSignature", "autoRead", "animations"] as const;

/**
 * Worked out once, when the module loads, and shown until `data` is there. These values are for
 * display only: they never enter `choices`, so a guessed time zone is not sent unless the user
 * picks it.
 */
const BEFORE_LOADING: UserSettings = {
  ...defaultUserSettings,
  language: getLocale(),
  timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
};

export function GeneralSettingsPage() {
  const { data, isStale } = useSettings();
  const aliases = useEmailAliases(useDefaultConnection().data?.id).data;
  // The callback runs at saving time with the settings it is then given. Its alias is the chosen
  // one, else the one in `fresh`, else what preferredAlias picks, so saving a single switch fills
  // in the alias too.
  const { choices, choose, submit, isSaving } = useChoices<UserSettings>("general", (choices, fresh) => ({
    ...choices,
    defaultEmailAlias: choices.defaultEmailAlias || fresh.defaultEmailAlias || preferredAlias(aliases),
  }));
  // The later spread wins: with `autoRead: true` stored and `{ autoRead: false }` chosen, the
  // switch shows off, while fields without a choice keep their stored value.
  const shown = { ...(data?.settings ?? BEFORE_LOADING), ...choices };

  // The copy that the browser kept may still hold the former language, and would reload the page back into it.
  const language = isStale ? undefined : data?.settings.language;
  // A pick in the select lives only in `choices`, so this effect does not run for it; it runs once
  // `data` carries another language.
  useEffect(() => setLocale(language), [language]);

  return (
    <StoredSettingsSection
      title={text("title")}
      description={text("description")}
      footer={<SaveButton form="general-form" isSaving={isSaving} />}
    >
      <form id="general-form" onSubmit={submit} className="flex flex-col gap-5">
        <SettingsGroup>
          <SelectRow
            title={text("language")}
            icon={Globe}
            placeholder={text("selectLanguage")}
            value={shown.language}
            onChange={(language) => choose({ language })}
          >
            {Object.entries(LANGUAGES).map(([code, name]) => (
              <option key={code} value={code}>
                {name}
              </option>
            ))}
          </SelectRow>
          <SettingsRow stacks title={text("timezone")} controlId="timezone">
            <TimezoneSelect
              id="timezone"
              value={shown.timezone}
              onChange={(timezone) => choose({ timezone })}
            />
          </SettingsRow>
          {aliases.length > 0 && (
            <SelectRow
              title={text("defaultEmailAlias")}
              description={text("defaultEmailDescription")}
              icon={Mail}
              placeholder={text("selectDefaultEmail")}
              value={preferredAlias(aliases, shown.defaultEmailAlias)}
              onChange={(defaultEmailAlias) => choose({ defaultEmailAlias })}
            >
              {aliases.map((alias) => (
                <option key={alias.email} value={alias.email}>
                  {aliasLabel(alias) + (alias.primary ? " (Primary)" : "")}
                </option>
              ))}
            </SelectRow>
          )}
        </SettingsGroup>
        <SettingsGroup>
          {SWITCHES.map((name) => (
            <SwitchRow
              key={name}
              title={text(name)}
              description={text(`${name}Description`)}
              checked={shown[name]}
              onChange={(isOn) => choose({ [name]: isOn })}
            />
          ))}
        </SettingsGroup>
      </form>
    </StoredSettingsSection>
  );
}
