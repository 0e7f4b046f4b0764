import type { Room } from "../core/rooms";
import { usage } from "./routes";

export const usageRoom: Room = {
  signedIn: [usage],
};
