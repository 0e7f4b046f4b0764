import { zodResolver } from "@hookform/resolvers/zod";
import { userSettingsSchema } from "common/webmail-schemas";
import { X } from "lucide-react";
import { FormProvider, useController, useForm } from "react-hook-form";
import { useSettings } from "../core/data/settings";
import { IconButton } from "../core/kit/Button";
import { messages, textsUnder } from "../locales";
import { SaveButton, SwitchRow } from "./form-rows";
import { useSaveSettings } from "./saving";
import { SettingsGroup, SettingsSection, SettingsSectionHeader } from "./settings-card";

const text = textsUnder("pages.settings.privacy");
const schema = userSettingsSchema.pick({ externalImages: true, trustedSenders: true });

function TrustedSenders() {
  const { value: senders = [], onChange } = useController<{ trustedSenders?: string[] }, "trustedSenders">({
    name: "trustedSenders",
  }).field;
  if (senders.length === 0) return null;
  return (
    <div className="flex flex-col gap-3">
      <SettingsSectionHeader title={text("trustedSenders")} description={text("trustedSendersDescription")} />
      <SettingsGroup role="list" className="max-h-64 overflow-y-auto">
        {senders.map((sender) => (
          <li key={sender} className="mail-settings-row py-2 max-md:py-0">
            <span className="flex-1 truncate">{sender}</span>
            <IconButton
              label={messages["common.actions.remove"]()}
              className="mail-settings-icon-button"
              onClick={() => onChange(senders.filter((other) => other !== sender))}
            >
              <X />
            </IconButton>
          </li>
        ))}
      </SettingsGroup>
    </div>
  );
}

export function PrivacySettingsPage() {
  const settings = useSettings().data?.settings;
  const { save, isSaving } = useSaveSettings();
  const form = useForm({ resolver: zodResolver(schema), values: settings });

  return (
    <SettingsSection
      title={text("title")}
      description={text("description")}
      footer={<SaveButton form="privacy-form" isSaving={isSaving} />}
    >
      <FormProvider {...form}>
        <form id="privacy-form" onSubmit={form.handleSubmit(save)} className="flex flex-col gap-5">
          <SettingsGroup>
            <SwitchRow
              name="externalImages"
              title={text("externalImages")}
              description={text("externalImagesDescription")}
            />
          </SettingsGroup>
          {settings?.externalImages === false && <TrustedSenders />}
        </form>
      </FormProvider>
    </SettingsSection>
  );
}
