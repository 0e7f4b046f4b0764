import { deferred } from "../core/deferred";

export const AccountManager = deferred(
  async () => (await import("./accounts/AccountManager")).AccountManager,
);

/** The pages inside the settings frame, by the last part of their path. */
export const SETTINGS_PAGES = {
  general: deferred(async () => (await import("./general/GeneralSettingsPage")).GeneralSettingsPage),
  privacy: deferred(async () => (await import("./PrivacySettingsPage")).PrivacySettingsPage),
  appearance: deferred(async () => (await import("./AppearanceSettingsPage")).AppearanceSettingsPage),
  labels: deferred(async () => (await import("./LabelsSettingsPage")).LabelsSettingsPage),
  ai: deferred(async () => (await import("./ai/AiSettingsPage")).AiSettingsPage),
  shortcuts: deferred(async () => (await import("./ShortcutsSettingsPage")).ShortcutsSettingsPage),
  notifications: deferred(
    async () => (await import("./NotificationsSettingsPage")).NotificationsSettingsPage,
  ),
};
