// The shell loads this with the first page: nothing heavy may stand here.

export { parseSmartViewVisibility } from "./rules/smart-view-visibility";
export { normaliseTodoGroupBy, normaliseTodoSortBy } from "./rules/todo-view-options";
export { LoadAgain } from "./sidebar/SidebarHeading";
export { CalendarSubscriptionList } from "./subscriptions/CalendarSubscriptionList";
export { useCalendarSubscriptions } from "./subscriptions/useCalendarSubscriptions";
export { OfflineTasks } from "./sync/OfflineTasks";
