import type { FeishuCalendarAutomation, FeishuSyncStatus } from "common/connectors";
import { addDays, endOfDay, startOfDay } from "date-fns";
import { createEvents } from "../../calendar";
import type { Backend } from "../../core/backend";
import { defineKind } from "../../core/kinds";
import { createConnection } from "./connection";
import { changesBetween, isEmpty, type Link } from "./links";
import type { EventFields } from "./service";

const LINK = defineKind<Link<EventFields>>("feishu_event_link");

export const FROM_FEISHU = { external_source: "feishu", color: "#06b6d4" };

/** One way: a field is overwritten only when it changed there, and nothing goes back. */
export async function syncCalendar(
  backend: Backend,
  user: number,
  { past_days, future_days }: Pick<FeishuCalendarAutomation, "past_days" | "future_days">,
  signal: AbortSignal,
): Promise<FeishuSyncStatus> {
  const { data, clock } = backend;
  const { events, create, change, remove } = createEvents(backend);
  const links = data.collection(LINK);
  const unmatched = new Map(links.list(user).map((link) => [link.outside_id, link]));

  const arrived = await createConnection(backend)
    .open(user, "calendar")
    .events(user, {
      from: startOfDay(addDays(clock.now(), -past_days)),
      to: endOfDay(addDays(clock.now(), future_days)),
      // Also what has been moved out of the span since.
      ids: [...unmatched.keys()],
    });
  signal.throwIfAborted();

  return data.transaction(() => {
    const counts = { created: 0, updated: 0 };
    for (const { id, fields } of arrived) {
      const link = unmatched.get(id);
      unmatched.delete(id);
      if (!link) {
        const event = create(user, { ...fields, ...FROM_FEISHU });
        links.insert(user, { outside_id: id, local_id: event.id, agreed: fields });
        counts.created++;
        continue;
      }
      const changes = changesBetween(link.agreed, fields);
      if (isEmpty(changes) || !events.get(user, link.local_id)) continue;
      change(user, link.local_id, changes);
      links.update(user, link.id, { agreed: fields });
      counts.updated++;
    }
    for (const link of unmatched.values()) {
      links.remove(user, link.id);
      const event = events.get(user, link.local_id);
      // Events have no trash, so one that the user has written in stays.
      if (!event || !isEmpty(changesBetween(link.agreed, event))) continue;
      remove(user, event.id);
      counts.updated++;
    }
    return counts;
  });
}
