import type { Room } from "../core/rooms";
import { anniversaries } from "./routes";

export { createAnniversaries } from "./anniversaries";
export { anniversaryPatch, newAnniversary } from "./bodies";

export const anniversariesRoom: Room = {
  signedIn: [anniversaries],
};
