import type { CalendarEvent } from "common/tasks";
import { type Change, get, type Id, post, put, query, remove, underKey } from "./calls";

export const calendarEvents = {
  list: ({ start, end }: { start?: string; end?: string } = {}) =>
    get<CalendarEvent[]>(`/calendar-events${query({ start, end })}`),
  get: (id: Id) => get<CalendarEvent>(`/calendar-events/${id}`),
  create: (event: Partial<CalendarEvent>, key?: string) =>
    post<CalendarEvent>("/calendar-events", event, underKey(key)),
  update: (id: Id, patch: Change<CalendarEvent>) => put<CalendarEvent>(`/calendar-events/${id}`, patch),
  delete: (id: Id) => remove(`/calendar-events/${id}`),
};
