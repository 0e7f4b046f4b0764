/*
 * Joins the update routes, the downloads beside the API and the levers into one room, whose reset
 * deletes every published package.
 */
import type { Room } from "../core/rooms";
import { createAndroidPackages } from "./android-packages";
import { android, androidDownloads } from "./android-routes";
import { updateLevers } from "./levers";
import { version } from "./version-routes";

export const updatesRoom: Room = {
  open: [android, version],
  besideApi: androidDownloads,
  levers: updateLevers,
  reset: (backend) => createAndroidPackages(backend).withdrawAll(),
};
