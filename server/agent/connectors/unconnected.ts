import { AGENT_CONNECTORS } from "../../agent-tools";

/** Services that nothing connects yet. The room that does takes its row from here, and gives the tools with it. */
export const UNCONNECTED_ROWS = [
  AGENT_CONNECTORS.row({
    id: "connector.feishu",
    label: "飞书连接器",
    scopes: ["calendar.read", "task.read", "document.read", "minutes.read", "calendar.write", "task.write"],
    capability: "connector.feishu.execute",
    readiness: () => ({ state: "not_configured", message: "尚未连接飞书" }),
  }),
  AGENT_CONNECTORS.row({
    id: "connector.mail",
    label: "邮箱连接器",
    scopes: ["mail.send"],
    capability: "connector.mail.execute",
    readiness: () => ({ state: "not_configured", message: "尚未添加可用的邮箱" }),
  }),
];
