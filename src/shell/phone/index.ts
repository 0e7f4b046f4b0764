// In the layout, from outside in: a `PageHeaderSlotContext` with the element that `PhoneAppBar` hands to
// `slotRef`; the app bar above and `ModuleSettingsFooter` below the page; `PhoneNavigation` after all else.
export { ModuleSettingsFooter } from "./ModuleSettingsFooter";
export { PageHeaderAction, PageHeaderSlotContext } from "./PageHeaderAction";
export { PhoneAppBar } from "./PhoneAppBar";
export { PhoneNavigation } from "./PhoneNavigation";
