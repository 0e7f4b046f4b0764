import type { Room } from "../core/rooms";
import { CALENDAR_AGENT_ROWS } from "./agent-rows";
import { calendarEvents } from "./routes";

export { eventPatch, newEvent } from "./bodies";
export { createEvents, type StoredEvent, WHEN_EVENTS_ERASED } from "./events";

export const calendarRoom: Room = {
  signedIn: [calendarEvents],
  rows: CALENDAR_AGENT_ROWS,
};
