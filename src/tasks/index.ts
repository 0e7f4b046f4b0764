// The shell loads this with the first page: nothing heavy may stand here.
export { CalendarSubscriptionList } from "./subscriptions/CalendarSubscriptionList";
export type { CalendarSubscription } from "./subscriptions/subscriptions";
export { useCalendarSubscriptions } from "./subscriptions/useCalendarSubscriptions";
