import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import type { Model } from "./model";
import { createProfiles, environmentConnection } from "./profiles";
import { type Connection, takeStep } from "./provider";

export interface Provider {
  ready: boolean;
  model: string;
  reason?: "credential_unavailable" | "disabled";
  systemPrompt: string;
  step: Model;
}

const usable = (connection: Connection, systemPrompt = ""): Provider => ({
  ready: true,
  model: connection.model,
  systemPrompt,
  step: (step) => takeStep(connection, step),
});

const unusable = (model: string, reason: Provider["reason"], text: string): Provider => ({
  ready: false,
  model,
  reason,
  systemPrompt: "",
  step: () => Promise.reject(new Refusal(503, text)),
});

/** Every AI feature comes through here; nothing else knows a provider. */
export function createGateway(backend: Backend) {
  const profiles = createProfiles(backend);
  return {
    /** What is set up now, also when it cannot be used. None only where nothing is. */
    provider(): Provider | undefined {
      const ofEnvironment = environmentConnection();
      if (ofEnvironment) return usable(ofEnvironment);
      const profile = profiles.active();
      if (!profile) return undefined;
      const { model, key } = profile;
      if (!profile.enabled) return unusable(model, "disabled", "当前的模型连接已停用，请联系管理员");
      if (!key) return unusable(model, "credential_unavailable", "模型凭据需要重新保存，请联系管理员");
      return usable({ ...profile, key }, profile.system_prompt);
    },
  };
}
