/*
 * Offers the settings routes to signed-in users, with no administrator part.
 */
import type { Room } from "../core/rooms";
import { settings } from "./routes";

export const settingsRoom: Room = {
  signedIn: [settings],
};
