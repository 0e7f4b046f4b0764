export { ModuleSettingsFooter } from "./ModuleSettingsFooter";
export { PageHeaderAction, PageHeaderSlotContext } from "./PageHeaderAction";
export { PhoneAppBar } from "./PhoneAppBar";
export { PhoneNavigation } from "./PhoneNavigation";
