/*
 * Joins the Feishu, WeChat and Douyin connectors into one room, with their routes, desk rows and
 * levers, and ties the Feishu sync jobs to the room's start, reset and removal of an owner.
 */
import type { Room } from "../core/rooms";
import { douyinCollector } from "./douyin/routes";
import { DOUYIN_DESK } from "./douyin/stand-in";
import { FEISHU_AGENT_ROWS } from "./feishu/agent-rows";
import { startAutomations, syncJobs } from "./feishu/automations";
import { FEISHU_DESK } from "./feishu/desk";
import { feishu } from "./feishu/routes";
import { connectorLevers } from "./levers";
import { WECHAT_DESK } from "./wechat/desk";
import { wechatCollector } from "./wechat/routes";

export const connectorsRoom: Room = {
  signedIn: [feishu, wechatCollector, douyinCollector],
  levers: connectorLevers,
  rows: [...FEISHU_AGENT_ROWS, FEISHU_DESK, WECHAT_DESK, DOUYIN_DESK],
  start: startAutomations,
  reset: (backend) => syncJobs(backend).stop(),
  // Without this, jobs could still run for an owner who is gone.
  removeOwner: (backend, owner) => syncJobs(backend).cancelOwner(owner),
};
