import { createEvents, type StoredEvent } from "../calendar/events";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";

interface Automation extends Stored {
  enabled: boolean;
}

export type OutsideEvent = Pick<StoredEvent, "title" | "start_time"> &
  Partial<Pick<StoredEvent, "description" | "end_time" | "all_day" | "color">>;

/** Stands in for the synchronisation with Feishu's calendar: nothing arrives unless a test hands it over. */
export function createFeishuCalendar(backend: Backend) {
  const automations = backend.data.collection<Automation>("feishu_calendar");
  const { create } = createEvents(backend);

  return {
    isEnabled: (user: number) => automations.list(user)[0]?.enabled ?? false,
    enable(user: number, enabled: boolean) {
      const [known] = automations.list(user);
      if (known) automations.update(user, known.id, { enabled });
      else automations.insert(user, { enabled });
    },
    receive: (user: number, events: OutsideEvent[], source = "feishu") =>
      events.map((event) =>
        create(user, {
          description: null,
          end_time: null,
          all_day: false,
          color: "#06b6d4",
          ...event,
          completed: false,
          importance: "low",
          urgency: "low",
          repeat_rule: null,
          external_source: source,
        }),
      ),
  };
}
