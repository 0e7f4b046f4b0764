import { useTasks, useTasksStore } from "../state/TasksProvider";
import { CalendarSubscriptionList } from "../subscriptions/CalendarSubscriptionList";
import { usePageSubscriptions } from "../subscriptions/PageSubscriptions";

export function CalendarSection() {
  const store = useTasksStore();
  const activeSource = useTasks((state) => state.activeCalendarSource);
  const { refresh, ...subscriptions } = usePageSubscriptions();
  return (
    <CalendarSubscriptionList
      {...subscriptions}
      activeSource={activeSource}
      onSelect={store.selectCalendarSource}
      onRefresh={refresh}
    />
  );
}
