import type { AgentApprovalMode, AgentThinkingSettings } from "common/agent";
import { isRecord } from "common/json";
import { localStore } from "@/core/storage";

const THINKING_KEY = "agent-thinking-settings";
const APPROVAL_KEY = "agent-approval-mode";

export interface ComposerSettings {
  thinking: AgentThinkingSettings;
  approvalMode: AgentApprovalMode;
  skillId: string | null;
  connectorIds: string[];
}

function readThinkingSettings(): AgentThinkingSettings {
  const { enabled, effort } = localStore.readJson(THINKING_KEY, isRecord) ?? {};
  return { enabled: enabled === true, effort: effort === "low" || effort === "high" ? effort : "medium" };
}

function readApprovalMode(): AgentApprovalMode {
  const mode = localStore.read(APPROVAL_KEY);
  return mode === "ask" || mode === "full_access" ? mode : "auto_safe";
}

/** These hold for all conversations. */
export const readStandingChoices = () => ({
  thinking: readThinkingSettings(),
  approvalMode: readApprovalMode(),
});

export function keepStandingChoices({ thinking, approvalMode }: Partial<ComposerSettings>) {
  if (thinking) localStore.writeJson(THINKING_KEY, thinking);
  if (approvalMode) localStore.write(APPROVAL_KEY, approvalMode);
}

export const abilityCount = ({ skillId, connectorIds }: ComposerSettings) =>
  connectorIds.length + (skillId ? 1 : 0);
