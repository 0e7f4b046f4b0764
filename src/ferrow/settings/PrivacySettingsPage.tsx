/*
 * Lets the user switch external images on or off and take senders off the trusted list. Changes
 * are held as a draft in `choices` until the form is submitted. The page shows the stored settings
 * with the draft laid over them, and the callback given to `useChoices` lays the same draft over
 * the `fresh` settings to build what is saved.
 */
import { X } from "lucide-react";
import { useSettings } from "../core/data/settings";
import { IconButton } from "../core/kit/Button";
import { messages, textsUnder } from "../locales";
import { SaveButton, SwitchRow } from "./form-rows";
import { StoredSettingsSection } from "./StoredSettingsSection";
import { useChoices } from "./saving";
import { SettingsGroup, SettingsSectionHeader } from "./settings-card";

const text = textsUnder("pages.settings.privacy");

/**
 * Holds what the user changed, not a copy of the settings. A field is missing until it is touched,
 * so each use needs a fallback.
 */
interface PrivacyChoices {
  externalImages: boolean;
  /** No longer trusted. The list itself may grow meanwhile: any mail can add its sender. */
  removedSenders: string[];
}

/**
 * The sender is also the React key, so the list must not hold the same one twice.
 */
const TrustedSenders = ({ senders, onRemove }: { senders: string[]; onRemove(sender: string): void }) => (
  <div className="flex flex-col gap-3">
    <SettingsSectionHeader title={text("trustedSenders")} description={text("trustedSendersDescription")} />
    <SettingsGroup role="list" className="max-h-64 overflow-y-auto">
      {senders.map((sender) => (
        <li key={sender} className="mail-settings-row py-2 max-md:py-0">
          <span className="flex-1 truncate">{sender}</span>
          <IconButton
            label={messages["common.actions.remove"]()}
            className="mail-settings-icon-button"
            onClick={() => onRemove(sender)}
          >
            <X />
          </IconButton>
        </li>
      ))}
    </SettingsGroup>
  </div>
);

export function PrivacySettingsPage() {
  const settings = useSettings().data?.settings;
  // Removals are applied to the fresh list by name, so a sender added meanwhile is kept. If a and
  // b were shown, a was removed and the fresh list is a, b, c, then b and c are saved.
  const { choices, choose, submit, isSaving } = useChoices<PrivacyChoices>("privacy", (choices, fresh) => ({
    externalImages: choices.externalImages ?? fresh.externalImages,
    trustedSenders: fresh.trustedSenders?.filter((sender) => !choices.removedSenders?.includes(sender)),
  }));
  // The draft wins, then the stored value, then false while nothing is loaded. A drafted false
  // also wins, since only undefined falls through.
  const { externalImages = settings?.externalImages ?? false, removedSenders = [] } = choices;
  const senders = settings?.trustedSenders?.filter((sender) => !removedSenders.includes(sender)) ?? [];

  // The list of senders depends on the stored switch, not the drafted one, so flipping the switch
  // does not show or hide it by itself. Comparing with false also keeps it hidden until the
  // settings are loaded.
  return (
    <StoredSettingsSection
      title={text("title")}
      description={text("description")}
      footer={<SaveButton form="privacy-form" isSaving={isSaving} />}
    >
      <form id="privacy-form" onSubmit={submit} className="flex flex-col gap-5">
        <SettingsGroup>
          <SwitchRow
            title={text("externalImages")}
            description={text("externalImagesDescription")}
            checked={externalImages}
            onChange={(externalImages) => choose({ externalImages })}
          />
        </SettingsGroup>
        {settings?.externalImages === false && senders.length > 0 && (
          <TrustedSenders
            senders={senders}
            onRemove={(sender) => choose({ removedSenders: [...removedSenders, sender] })}
          />
        )}
      </form>
    </StoredSettingsSection>
  );
}
