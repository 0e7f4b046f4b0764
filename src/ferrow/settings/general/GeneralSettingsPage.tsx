import { zodResolver } from "@hookform/resolvers/zod";
import { userSettingsSchema } from "common/webmail-schemas";
import { defaultUserSettings } from "common/webmail-settings";
import { Globe, Mail } from "lucide-react";
import { useEffect } from "react";
import { Controller, FormProvider, useForm } from "react-hook-form";
import { aliasLabel, preferredAlias } from "../../compose/rules/outgoing";
import { useEmailAliases } from "../../compose/useEmailAliases";
import { useDefaultConnection } from "../../core/data/connections";
import { useSettings } from "../../core/data/settings";
import { getLocale, setLocale, textsUnder } from "../../locales";
import { SaveButton, SelectRow, SwitchRow } from "../form-rows";
import { useSaveSettings } from "../saving";
import { SettingsGroup, SettingsRow, SettingsSection } from "../settings-card";
import { LANGUAGES } from "./languages";
import { TimezoneSelect } from "./TimezoneSelect";

const text = textsUnder("pages.settings.general");

const SWITCHES = ["ferrowSignature", "autoRead", "animations"] as const;

const schema = userSettingsSchema.pick({
  language: true,
  timezone: true,
  defaultEmailAlias: true,
  ferrowSignature: true,
  autoRead: true,
  animations: true,
});

export function GeneralSettingsPage() {
  const { data, isStale } = useSettings();
  const aliases = useEmailAliases(useDefaultConnection().data?.id).data;
  const { save, isSaving } = useSaveSettings();
  const form = useForm({
    resolver: zodResolver(schema),
    defaultValues: {
      ...defaultUserSettings,
      language: getLocale(),
      timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    },
    values: data?.settings,
  });

  // The copy that the browser kept may still hold the former language, and would reload the page back into it.
  const language = isStale ? undefined : data?.settings.language;
  useEffect(() => setLocale(language), [language]);

  const submit = form.handleSubmit((values) =>
    save({ ...values, defaultEmailAlias: values.defaultEmailAlias || preferredAlias(aliases) }),
  );

  return (
    <SettingsSection
      title={text("title")}
      description={text("description")}
      footer={<SaveButton form="general-form" isSaving={isSaving} />}
    >
      <FormProvider {...form}>
        <form id="general-form" onSubmit={submit} className="flex flex-col gap-5">
          <SettingsGroup>
            <Controller
              name="language"
              render={({ field }) => (
                <SelectRow
                  {...field}
                  title={text("language")}
                  icon={Globe}
                  placeholder={text("selectLanguage")}
                >
                  {Object.entries(LANGUAGES).map(([code, name]) => (
                    <option key={code} value={code}>
                      {name}
                    </option>
                  ))}
                </SelectRow>
              )}
            />
            <SettingsRow stacks title={text("timezone")} controlId="timezone">
              <Controller
                name="timezone"
                render={({ field }) => (
                  <TimezoneSelect id="timezone" value={field.value} onChange={field.onChange} />
                )}
              />
            </SettingsRow>
            {aliases.length > 0 && (
              <Controller
                name="defaultEmailAlias"
                render={({ field }) => (
                  <SelectRow
                    {...field}
                    value={preferredAlias(aliases, field.value)}
                    title={text("defaultEmailAlias")}
                    description={text("defaultEmailDescription")}
                    icon={Mail}
                    placeholder={text("selectDefaultEmail")}
                  >
                    {aliases.map((alias) => (
                      <option key={alias.email} value={alias.email}>
                        {aliasLabel(alias) + (alias.primary ? " (Primary)" : "")}
                      </option>
                    ))}
                  </SelectRow>
                )}
              />
            )}
          </SettingsGroup>
          <SettingsGroup>
            {SWITCHES.map((name) => (
              <SwitchRow key={name} name={name} title={text(name)} description={text(`${name}Description`)} />
            ))}
          </SettingsGroup>
        </form>
      </FormProvider>
    </SettingsSection>
  );
}
