import { Bell } from "lucide-react";
import { Controller, FormProvider, useForm } from "react-hook-form";
import { Button } from "../core/kit/Button";
import { SelectRow, SwitchRow } from "./form-rows";
import { SettingsGroup, SettingsSection } from "./settings-card";

const DEFAULTS = { newMailNotifications: "all", marketingCommunications: false };

const pause = () => new Promise((resolve) => setTimeout(resolve, 1000));

/** The settings have no place for these choices: they last as long as the page is shown, and no link leads here. */
export function NotificationsSettingsPage() {
  const form = useForm({ defaultValues: DEFAULTS });
  const { isSubmitting } = form.formState;
  const footer = (
    <div className="flex w-full justify-between">
      <Button variant="outline" size="xs" onClick={() => form.reset(DEFAULTS)}>
        Reset to Defaults
      </Button>
      <Button type="submit" form="notifications-form" size="xs" disabled={isSubmitting}>
        {isSubmitting ? "Saving..." : "Save Changes"}
      </Button>
    </div>
  );

  return (
    <SettingsSection
      title="Notifications"
      description="Choose what notifications you want to receive."
      footer={footer}
    >
      <FormProvider {...form}>
        <form id="notifications-form" onSubmit={form.handleSubmit(pause)}>
          <SettingsGroup>
            <Controller
              name="newMailNotifications"
              render={({ field }) => (
                <SelectRow
                  {...field}
                  title="New Mail Notifications"
                  description="Choose which messages you want to receive notifications for"
                  icon={Bell}
                  placeholder="Select notification level"
                >
                  <option value="none">None</option>
                  <option value="important">Important Only</option>
                  <option value="all">All Messages</option>
                </SelectRow>
              )}
            />
            <SwitchRow
              name="marketingCommunications"
              title="Marketing Communications"
              description="Receive updates about new features"
            />
          </SettingsGroup>
        </form>
      </FormProvider>
    </SettingsSection>
  );
}
