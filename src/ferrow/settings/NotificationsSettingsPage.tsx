/*
 * Shows a form with a select and a switch that both edit one `choices` object. Each change
 * replaces the object with a copy. Submitting does not read the choices: it only puts the save
 * button into its saving state for one second. The reset button puts the starting values back.
 */
import { Bell } from "lucide-react";
import { type SyntheticEvent, useState } from "react";
import { Button } from "../core/kit/Button";
import { SelectRow, SwitchRow } from "./form-rows";
import { SettingsGroup, SettingsSection } from "./settings-card";

/**
 * Both the first state and the target of the reset, so it must not be changed in place. "all" has
 * to match the value of one of the options below, as the type is a plain string and the compiler
 * would not notice a mismatch.
 */
const DEFAULTS = { newMailNotifications: "all", marketingCommunications: false };

/** The settings have no place for these choices: they last as long as the page is shown, and no link leads here. */
export function NotificationsSettingsPage() {
  const [choices, setChoices] = useState(DEFAULTS);
  const [isSaving, setSaving] = useState(false);

  function submit(event: SyntheticEvent) {
    // Without this the browser would submit the form itself and reload the page, losing the
    // choices.
    event.preventDefault();
    setSaving(true);
    setTimeout(() => setSaving(false), 1000);
  }

  // The buttons are rendered in the footer, outside the form. The submit button reaches it only
  // through the `form` attribute, which must equal the form's id.
  const footer = (
    <div className="flex w-full justify-between">
      <Button variant="outline" size="xs" onClick={() => setChoices(DEFAULTS)}>
        Reset to Defaults
      </Button>
      <Button type="submit" form="notifications-form" size="xs" disabled={isSaving}>
        {isSaving ? "Saving..." : "Save Changes"}
      </Button>
    </div>
  );

  return (
    <SettingsSection
      title="Notifications"
      description="Choose what notifications you want to receive."
      footer={footer}
    >
      <form id="notifications-form" onSubmit={submit}>
        <SettingsGroup>
          <SelectRow
            title="New Mail Notifications"
            description="Choose which messages you want to receive notifications for"
            icon={Bell}
            placeholder="Select notification level"
            value={choices.newMailNotifications}
            onChange={(newMailNotifications) => setChoices({ ...choices, newMailNotifications })}
          >
            <option value="none">None</option>
            <option value="important">Important Only</option>
            <option value="all">All Messages</option>
          </SelectRow>
          <SwitchRow
            title="Marketing Communications"
            description="Receive updates about new features"
            checked={choices.marketingCommunications}
            onChange={(marketingCommunications) => setChoices({ ...choices, marketingCommunications })}
          />
        </SettingsGroup>
      </form>
    </SettingsSection>
  );
}
