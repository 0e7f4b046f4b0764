export { ModuleSettingsFooter } from "./ModuleSettingsFooter";
export { PhoneAppBar } from "./PhoneAppBar";
export { PhoneNavigation } from "./PhoneNavigation";
