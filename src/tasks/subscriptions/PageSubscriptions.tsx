import { createContext, type ReactNode, Suspense, useContext } from "react";
import { LoadingState, later } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";
import { useCalendarSubscriptions } from "./useCalendarSubscriptions";

const CalendarSubscriptionView = later(async () => ({
  default: (await import("./CalendarSubscriptionView")).CalendarSubscriptionView,
}));

const Context = createContext<ReturnType<typeof useCalendarSubscriptions> | null>(null);

/** Loads the subscribed calendars once for the sidebar and the page of one, so that the two always agree. */
export const PageSubscriptions = ({ children }: { children: ReactNode }) => (
  <Context value={useCalendarSubscriptions()}>{children}</Context>
);

export function usePageSubscriptions() {
  const calendars = useContext(Context);
  if (!calendars) throw new Error("usePageSubscriptions must be used on the task page");
  return calendars;
}

/** The page of the subscribed calendar that the sidebar or the address names; without one, the children. */
export function SubscribedCalendar({ children }: { children: ReactNode }) {
  const source = useTasks((state) => state.activeCalendarSource);
  const { subscriptions, refresh, ...state } = usePageSubscriptions();
  const subscription = subscriptions.find((each) => each.source === source);
  if (!subscription) return children;
  return (
    <Suspense
      fallback={
        <div className="flex-1">
          <LoadingState label="正在加载日程…" />
        </div>
      }
    >
      <CalendarSubscriptionView key={source} {...state} subscription={subscription} onRefresh={refresh} />
    </Suspense>
  );
}
