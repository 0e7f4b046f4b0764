import type { Room } from "../core/rooms";
import { settings } from "./routes";

export { createSettings, settingChanges } from "./settings";

export const settingsRoom: Room = {
  signedIn: [settings],
};
