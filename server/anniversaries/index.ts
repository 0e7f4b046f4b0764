import type { Room } from "../core/rooms";
import { anniversaries } from "./routes";

export const anniversariesRoom: Room = {
  signedIn: [anniversaries],
};
