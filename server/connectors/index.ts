import type { Room } from "../core/rooms";
import { feishu } from "./feishu-routes";
import { connectorLevers } from "./levers";

export const connectorsRoom: Room = {
  signedIn: [feishu],
  levers: connectorLevers,
};
