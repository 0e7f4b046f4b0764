export { PreferencesProvider, usePreferences } from "./PreferencesProvider";
export type { PreferencesContext } from "./view";
