/*
 * Keeps a per-user switch and turns events handed to it into calendar events. The two are
 * independent here: `receive` does not look at the switch.
 */
import { createEvents, type StoredEvent } from "../calendar";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

interface Automation extends Stored {
  enabled: boolean;
}
const AUTOMATION = defineKind<Automation>("feishu_calendar");

export type OutsideEvent = Pick<StoredEvent, "title" | "start_time"> &
  Partial<Pick<StoredEvent, "description" | "end_time" | "all_day" | "color">>;

/** Stands in for the synchronisation with Feishu's calendar: nothing arrives unless a test hands it over. */
export function createFeishuCalendar(backend: Backend) {
  const automations = backend.data.collection(AUTOMATION);
  const { create } = createEvents(backend);

  return {
    // A user without a record counts as switched off.
    isEnabled: (user: number) => automations.list(user)[0]?.enabled ?? false,
    enable(user: number, enabled: boolean) {
      // Updating the record already there keeps it to one per user, which `isEnabled` relies on by
      // reading the first.
      const [known] = automations.list(user);
      if (known) automations.update(user, known.id, { enabled });
      else automations.insert(user, { enabled });
    },
    // The order of the spread matters: an event's own colour replaces the default, but
    // `external_source` comes last and always wins.
    receive: (user: number, events: OutsideEvent[], source = "feishu") =>
      events.map((event) => create(user, { color: "#06b6d4", ...event, external_source: source })),
  };
}
