import type { AgentRuntimeStatus } from "common/agent";
import { createAccounts } from "../accounts";
import type { Backend } from "../core/backend";
import { createGateway } from "../models";
import { createScriptedModel } from "./script/createScriptedModel";

export const isReadOnly = () => process.env.AGENT_READ_ONLY === "1";

/** What answers: the provider that is set up, even when that one fails, and the script only where there is none. */
export function createRuntime(backend: Backend) {
  const gateway = createGateway(backend);
  const accounts = createAccounts(backend);
  const script = createScriptedModel(backend.clock);

  return {
    status(user: number): AgentRuntimeStatus {
      const provider = gateway.provider();
      return {
        ready: provider?.ready ?? true,
        readOnly: isReadOnly(),
        model: provider?.model ?? "演示脚本（非 AI）",
        scripted: !provider,
        reason: provider?.reason,
        settingsPath: accounts.get(user).role === "admin" ? "/admin/ai" : undefined,
        webSearch: { configured: false },
      };
    },
    current() {
      const provider = gateway.provider();
      return { model: provider?.step ?? script, instructions: provider?.systemPrompt ?? "" };
    },
  };
}
