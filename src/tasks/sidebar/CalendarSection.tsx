import { useTasks, useTasksStore } from "../state/TasksProvider";
import { CalendarSubscriptionList } from "../subscriptions/CalendarSubscriptionList";
import { useCalendarSubscriptions } from "../subscriptions/useCalendarSubscriptions";

export function CalendarSection() {
  const store = useTasksStore();
  const activeSource = useTasks((state) => state.activeCalendarSource);
  const { refresh, ...subscriptions } = useCalendarSubscriptions();
  return (
    <CalendarSubscriptionList
      {...subscriptions}
      activeSource={activeSource}
      onSelect={store.selectCalendarSource}
      onRefresh={refresh}
    />
  );
}
