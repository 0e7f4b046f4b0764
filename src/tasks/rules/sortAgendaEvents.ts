import { compareNames } from "common/collation";
import type { CalendarEvent } from "common/tasks";
import { quadrantStyle } from "./quadrants";
import type { SecondarySortBy, SortDirection, TodoSortBy } from "./todo-view-options";

type SortableEvent = Pick<
  CalendarEvent,
  "id" | "title" | "importance" | "urgency" | "created_at" | "updated_at" | "start_time"
>;

const timeOf = (text: string) => Date.parse(text) || 0;

const EVENT_ORDERS: Record<Exclude<TodoSortBy, "order">, (a: SortableEvent, b: SortableEvent) => number> = {
  due: (a, b) => timeOf(a.start_time) - timeOf(b.start_time),
  priority: (a, b) =>
    quadrantStyle(a.importance, a.urgency).rank - quadrantStyle(b.importance, b.urgency).rank,
  title: (a, b) => compareNames(a.title, b.title),
  created: (a, b) => timeOf(b.created_at) - timeOf(a.created_at),
  modified: (a, b) => timeOf(b.updated_at) - timeOf(a.updated_at),
};

export function sortAgendaEvents<Event extends SortableEvent>(
  events: readonly Event[],
  sortBy: TodoSortBy,
  direction: SortDirection,
  secondarySortBy: SecondarySortBy = "none",
  secondaryDirection: SortDirection = "asc",
): Event[] {
  const sign = direction === "desc" ? -1 : 1;
  const secondarySign = secondaryDirection === "desc" ? -1 : 1;
  return events.toSorted((a, b) => {
    const primary = sortBy === "order" ? 0 : sign * EVENT_ORDERS[sortBy](a, b);
    const secondary =
      sortBy === "order" || secondarySortBy === "none" || secondarySortBy === sortBy
        ? 0
        : secondarySign * EVENT_ORDERS[secondarySortBy](a, b);
    return primary || secondary || EVENT_ORDERS.due(a, b) || a.id - b.id;
  });
}
