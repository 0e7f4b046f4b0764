export { PREFERENCE_DEFAULTS } from "./defaults";
export { PreferencesProvider, usePreferences } from "./PreferencesProvider";
export type { PreferencesContext } from "./view";
