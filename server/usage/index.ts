import type { Room } from "../core/rooms";
import { countOperations } from "./countOperations";
import { usageLevers } from "./levers";
import { usage } from "./routes";

export const usageRoom: Room = {
  signedIn: [usage],
  aroundCalls: countOperations,
  levers: usageLevers,
};
