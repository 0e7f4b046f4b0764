/*
 * Wraps each settings page in `deferred`, with a loader that imports the page's module dynamically
 * and takes the named component out of it. The pages share one placeholder, CODE_ON_ITS_WAY.
 */
import type { ComponentType } from "react";
import { deferred } from "../core/deferred";
import { CODE_ON_ITS_WAY } from "../core/kit/states";

/**
 * Callers write `import()` with a literal path because bundlers split code by it; a path passed in
 * as a variable would hide the target from them.
 */
const page = (load: () => Promise<ComponentType>) => deferred(load, CODE_ON_ITS_WAY);

export const AccountManager = page(async () => (await import("./accounts/AccountManager")).AccountManager);

/** The pages inside the settings frame, by the last part of their path. */
export const SETTINGS_PAGES = {
  general: page(async () => (await import("./general/GeneralSettingsPage")).GeneralSettingsPage),
  privacy: page(async () => (await import("./PrivacySettingsPage")).PrivacySettingsPage),
  appearance: page(async () => (await import("./AppearanceSettingsPage")).AppearanceSettingsPage),
  labels: page(async () => (await import("./LabelsSettingsPage")).LabelsSettingsPage),
  ai: page(async () => (await import("./ai/AiSettingsPage")).AiSettingsPage),
  shortcuts: page(async () => (await import("./ShortcutsSettingsPage")).ShortcutsSettingsPage),
  notifications: page(async () => (await import("./NotificationsSettingsPage")).NotificationsSettingsPage),
};
