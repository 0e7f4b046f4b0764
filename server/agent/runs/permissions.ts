import type { AgentApprovalMode, AgentContext } from "common/agent";
import { mayShowOutsidePicture } from "common/mayShowOutsidePicture";
import { AGENT_TOOLS, type PreparedCall, type Risk, type Tool } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import { createConnectors } from "../connectors/connectors";

/** A picture is fetched as soon as its text is shown, so an address that the model made up could carry data out. */
export function riskOf(tool: Tool, { risk = tool.risk, fields = [] }: PreparedCall): Risk {
  const reachesOut = risk === "write" && fields.some(({ value }) => mayShowOutsidePicture(value));
  return reachesOut ? "external" : risk;
}

/** Foreign text can talk a model round, so after it nothing harmful goes unasked. */
export function mustAsk(risk: Risk, mode: AgentApprovalMode, hasForeignText: boolean): boolean {
  if (risk === "read") return false;
  if (risk === "write") return mode === "ask";
  return mode !== "full_access" || hasForeignText;
}

/** Which tools a run may use. Asked when they are offered, and again for each call. */
export function createPermissions(backend: Backend) {
  const tools = AGENT_TOOLS.rows(backend);
  const connectors = createConnectors(backend);

  function objection(user: number, { metadata }: AgentContext, { risk, connector }: Tool) {
    if (metadata?.readOnly && risk !== "read") return "当前只读问答，不执行此操作。";
    if (!connector) return undefined;
    if (!metadata?.connectorIds?.includes(connector.id)) return "本次对话没有选择所需的连接器。";
    const isUsable = connectors.usableScopes(user, connector.id).includes(connector.scope);
    return isUsable ? undefined : "所需的连接器尚未启用、授权或就绪。";
  }

  return {
    named: (name: string) => tools.find((tool) => tool.name === name),
    /** Why the tool may not be used, or nothing. */
    objection,
    allowed: (user: number, context: AgentContext) => tools.filter((tool) => !objection(user, context, tool)),
  };
}
