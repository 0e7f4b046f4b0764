import { StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { CalendarSubscriptionList, useCalendarSubscriptions } from "@/tasks";
import { CalendarSubscriptionView } from "@/tasks/subscriptions/CalendarSubscriptionView";
import "@/index.css";

/** The subscribed calendars as the task page shows them: the list at the side, one calendar beside it. */
function Subscriptions() {
  const calendars = useCalendarSubscriptions();
  const [source, setSource] = useState("feishu");
  const chosen = calendars.subscriptions.find((subscription) => subscription.source === source);
  return (
    <div className="flex h-dvh">
      <div className="w-52 border-line border-r bg-panel p-2 max-md:hidden">
        <CalendarSubscriptionList
          {...calendars}
          activeSource={source}
          onSelect={setSource}
          onRefresh={calendars.refresh}
        />
      </div>
      {chosen && (
        <CalendarSubscriptionView
          key={source}
          subscription={chosen}
          loading={calendars.loading}
          error={calendars.error}
          onRefresh={calendars.refresh}
        />
      )}
    </div>
  );
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <Subscriptions />
  </StrictMode>,
);
