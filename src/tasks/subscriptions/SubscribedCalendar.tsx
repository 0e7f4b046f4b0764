import type { ReactNode } from "react";
import { CalendarSubscriptionView } from "./CalendarSubscriptionView";
import { useCalendarSubscriptions } from "./useCalendarSubscriptions";

interface SubscribedCalendarProps {
  source: string;
  /** Shows while no subscription has this source. */
  children: ReactNode;
}

/** The page of the subscribed calendar that the sidebar or the address names. */
export default function SubscribedCalendar({ source, children }: SubscribedCalendarProps) {
  const { subscriptions, refresh, ...state } = useCalendarSubscriptions();
  const subscription = subscriptions.find((each) => each.source === source);
  if (!subscription) return state.loading ? null : children;
  return <CalendarSubscriptionView {...state} subscription={subscription} onRefresh={refresh} />;
}
