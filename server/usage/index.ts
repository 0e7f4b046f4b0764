/*
 * Joins the usage routes, those for administrators, the counting around calls and the levers into
 * one room.
 */
import type { Room } from "../core/rooms";
import { countOperations } from "./countOperations";
import { usageLevers } from "./levers";
import { usage, usageOfAll } from "./routes";

export const usageRoom: Room = {
  signedIn: [usage],
  administrators: [usageOfAll],
  aroundCalls: countOperations,
  levers: usageLevers,
};
