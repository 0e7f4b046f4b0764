/*
 * Bundles the dashboard and user routes into a room for administrators.
 */
import type { Room } from "../core/rooms";
import { dashboard } from "./dashboard-routes";
import { users } from "./user-routes";

export { countedAs } from "./totals";

export const adminRoom: Room = { administrators: [dashboard, users] };
