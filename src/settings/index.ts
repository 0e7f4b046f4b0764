import { lazy } from "react";

export { RELEASE_NOTES, type ReleaseNote } from "common/release-notes";
export { FeatureSection } from "./features/FeatureSection";
export { FEATURE_SECTIONS } from "./features/sections";
export { SETTINGS_NAV_SECTIONS } from "./nav-sections";
export { SettingsBlockHeader } from "./SettingsBlockHeader";
export { SettingsGroupCard } from "./SettingsGroupCard";
export { THEME_MODE_CHOICES } from "./theme-modes";

export const FeishuSettings = lazy(() => import("./feishu/FeishuSettings"));
export const MailSettings = lazy(() => import("./mail/MailSettings"));
