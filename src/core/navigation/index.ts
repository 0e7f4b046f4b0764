export { askAssistant, OPEN_ASSISTANT, useAssistantPrompt } from "./assistant";
export { TO_START, useModuleStart } from "./module-start";
export {
  DESKTOP_NAV_MODULES,
  MOBILE_NAV_MODULES,
  moduleAtPath,
  NAV_GROUP_ORDER,
  NAV_MODULES,
  type NavModule,
} from "./modules";
export {
  MOBILE_BOTTOM_NAV_MAX,
  type MobileNavState,
  migrateLegacyNavigationPrefs,
  readMobileNavState,
} from "./preferences";
export { QUICK_CREATE_ACTIONS } from "./quick-create";
