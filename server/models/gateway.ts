import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { perBackend } from "../core/jobs";
import { partThoughts } from "./createAnswer";
import type { AssistantMessage, Model, Step } from "./model";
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

/** Local models that have thought although told not to, by address and name. */
const thinkersOf = perBackend(() => new Set<string>());

/** Every AI feature comes through here; nothing else knows a provider. */
export function createGateway(backend: Backend) {
  const profiles = createProfiles(backend);
  const thinkers = thinkersOf(backend);

  /** Some models always think. Their servers take the thoughts out of the text, but not while told that there are none. */
  async function takeLocalStep(connection: Connection, step: Step): Promise<AssistantMessage> {
    const name = `${connection.api_base} ${connection.model}`;
    const isOff = step.thinking?.enabled === false;
    const message = await takeStep(
      connection,
      isOff && thinkers.has(name) ? { ...step, thinking: undefined } : step,
    );
    const [thoughts, content] = partThoughts(message, step.messages);
    if (content === message.content) return message;
    if (isOff && thoughts.trim()) thinkers.add(name);
    step.onText?.(content, true);
    return { ...message, content };
  }

  return {
    /** What is set up now, also when it cannot be used. None only where nothing is. */
    provider(): Provider | undefined {
      const ofEnvironment = environmentConnection();
      if (ofEnvironment?.provider_id === "local")
        return { ...usable(ofEnvironment), step: (step) => takeLocalStep(ofEnvironment, step) };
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
