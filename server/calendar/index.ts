/*
 * Bundles the calendar's signed-in routes, levers and rows, among them a count of stored events,
 * into one room, and passes on what is needed to create events or follow their deletion.
 */
import { countedAs } from "../admin";
import type { Room } from "../core/rooms";
import { CALENDAR_AGENT_ROWS } from "./agent-rows";
import { EVENT } from "./events";
import { calendarLevers } from "./levers";
import { calendarEvents } from "./routes";

export { newEvent } from "./bodies";
export { createEvents, WHEN_EVENTS_ERASED } from "./events";

export const calendarRoom: Room = {
  signedIn: [calendarEvents],
  levers: calendarLevers,
  rows: [...CALENDAR_AGENT_ROWS, countedAs("total_events", EVENT)],
};
